import { setOnWindow } from "#testing/page.ts"

/** A microphone, a recorder and sockets that the test operates, in place of the browser's until the test ends. */
export const installDictationDevices = () => {
  const prompt = Promise.withResolvers<unknown>()
  const track = Object.assign(new EventTarget(), { isLive: true, stop: () => void (track.isLive = false) })
  const recorders: Array<Recorder> = []
  const sockets: Array<Socket> = []

  class Recorder extends EventTarget {
    static isTypeSupported = () => true
    state = "inactive"
    start() {
      this.state = "recording"
      recorders.push(this)
    }
    record(audio: string) {
      this.dispatchEvent(Object.assign(new Event("dataavailable"), { data: { size: audio.length, audio } }))
    }
    stop() {
      this.state = "inactive"
      this.record("last")
      this.dispatchEvent(new Event("stop"))
    }
  }

  class Socket extends EventTarget {
    readonly sent: Array<string> = []
    readonly url: string
    isClosed = false
    constructor(url: string) {
      super()
      this.url = url
      sockets.push(this)
    }
    send(data: string | { readonly audio: string }) {
      this.sent.push(typeof data === "string" ? data : data.audio)
    }
    close() {
      this.isClosed = true
    }
    emit(type: "open" | "message" | "close", fields: object = {}) {
      this.dispatchEvent(Object.assign(new Event(type), fields))
    }
    hear(text: string, isFinal: boolean) {
      this.emit("message", { data: JSON.stringify({ type: "transcript", isFinal, text }) })
    }
  }

  setOnWindow("navigator", {
    onLine: true,
    userAgent: navigator.userAgent,
    mediaDevices: { getUserMedia: () => prompt.promise },
  })
  setOnWindow("MediaRecorder", Recorder)
  setOnWindow("WebSocket", Socket)
  return {
    track,
    recorders,
    sockets,
    allow: () => prompt.resolve({ getTracks: () => [track], getAudioTracks: () => [track] }),
    refuse: (name: string) => prompt.reject(new DOMException("", name)),
  }
}
