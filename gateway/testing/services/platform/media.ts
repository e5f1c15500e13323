import { sampleVideo } from "./sample-video.ts"

/** Returns the media files to which the records of `openRecords` link. */
export function mediaResponse(path: string): Response | undefined {
  const response = (type: string, content: string | Uint8Array<ArrayBuffer>) =>
    new Response(content, { headers: { "content-type": type } })
  if (path.endsWith(".svg")) return response("image/svg+xml", image)
  if (path.endsWith(".wav")) return response("audio/wav", tone())
  if (path.endsWith(".webm")) return response("video/webm", Uint8Array.fromBase64(sampleVideo))
}

const image = `<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 320 200">
<rect width="320" height="200" fill="#dde7f0"/><circle cx="160" cy="100" r="60" fill="#5b7fa6"/></svg>`

/** Returns a WAV file: one second at 440 Hz. */
function tone(): Uint8Array<ArrayBuffer> {
  const rate = 8000
  const file = Buffer.alloc(44 + rate)
  file.write("RIFF", 0)
  file.writeUInt32LE(36 + rate, 4)
  file.write("WAVEfmt ", 8)
  file.writeUInt32LE(16, 16)
  // Uncompressed (PCM), one channel, one byte for each sample.
  file.writeUInt16LE(1, 20)
  file.writeUInt16LE(1, 22)
  file.writeUInt32LE(rate, 24)
  file.writeUInt32LE(rate, 28)
  file.writeUInt16LE(1, 32)
  file.writeUInt16LE(8, 34)
  file.write("data", 36)
  file.writeUInt32LE(rate, 40)
  for (let at = 0; at < rate; at++)
    file[44 + at] = 128 + Math.round(60 * Math.sin((at * 440 * 2 * Math.PI) / rate))
  return new Uint8Array(file)
}
