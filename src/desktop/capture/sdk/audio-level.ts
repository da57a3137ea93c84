const S16LE_FULL_SCALE = 32_768
/** Speech stays far below full scale; without the gain the waveform would hardly move. */
const AUDIO_LEVEL_GAIN = 4

/** How loud a run of signed 16-bit little-endian samples is, from 0 to 1. */
export const rmsLevelOfS16leChunk = (chunk: Buffer): number => {
  const samples = Math.floor(chunk.length / 2)
  if (samples === 0) return 0
  let sumOfSquares = 0
  for (let sample = 0; sample < samples; sample++) sumOfSquares += chunk.readInt16LE(sample * 2) ** 2
  return Math.min(1, (Math.sqrt(sumOfSquares / samples) / S16LE_FULL_SCALE) * AUDIO_LEVEL_GAIN)
}
