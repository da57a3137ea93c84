/** What a desktop capture calls the user of this computer. */
export const HOST_SPEAKER_NAME = "host"

export const aliasHostSpeaker = <Name extends string | null>(name: Name, selfName: string | null): Name | string =>
  name?.trim().toLowerCase() === HOST_SPEAKER_NAME ? selfName?.trim() || name : name

/** Lets the host's detections match transcript lines that show the user's name. The same list when none is the host's. */
export const aliasHostDetections = <Detection extends { readonly speaker: string }>(
  detections: ReadonlyArray<Detection>,
  selfName: string | null,
): ReadonlyArray<Detection & { readonly speakerAliases?: ReadonlyArray<string> }> => {
  const aliased = detections.map((detection) => {
    const alias = aliasHostSpeaker(detection.speaker, selfName)
    return alias === detection.speaker ? detection : { ...detection, speakerAliases: [alias] }
  })
  return aliased.every((detection, index) => detection === detections[index]) ? detections : aliased
}
