import type { DesktopBridge } from "../../../common/bridge.ts"
import {
  insertImageGenerationSegment,
  upsertTranscriptMediaSegment,
} from "../../acp/timeline/synthetic-segments.ts"
import { upsertTimelineItem } from "../../acp/timeline/timeline.ts"
import type { AcpAttachmentPart, AcpMessageSegment, AcpTimeline } from "../../acp/timeline/types.ts"
import { fakeServices } from "../fake-services.ts"
import type { ChatStateSample } from "./sample.ts"
import { editStyles, finished, promptIds, sessionKey, timelineOf, turn } from "./transcripts.ts"

const image = `data:image/svg+xml;base64,${btoa(
  "<svg xmlns='http://www.w3.org/2000/svg' width='1200' height='400'><path fill='#7d93b5' d='M0 0h1200v400H0z'/><path fill='#f2e6d8' d='m0 400 250-230 150 110 220-240 260 260 120-90 200 190z'/><circle cx='940' cy='90' r='42' fill='#fff4d6'/></svg>",
)}`

const types = {
  xlsx: "application/vnd.openxmlformats-officedocument.spreadsheetml.sheet",
  html: "text/html",
  zip: "application/zip",
  png: "image/png",
  md: "text/markdown",
}

function file(path: string, status: AcpAttachmentPart["access"]["status"] = "available"): AcpAttachmentPart {
  const uri = `file://${path}`
  const mimeType = types[path.split(".").at(-1) as "md"]
  const details = { mimeType, size: 18_840 }
  const ref = { sessionKey, generation: 1, uri }
  return {
    kind: "attachment",
    attachmentId: path,
    source: "brantlix-media",
    reference: { uri, name: path.split("/").at(-1)!, displayPath: path, ...details },
    access:
      status === "available"
        ? { status, identity: path, target: { kind: "local", scope: "workspace", ref }, ...details }
        : status === "unavailable"
          ? { status, reason: "unavailable" }
          : { status },
  }
}

const text = `The bookings are in the sheet, and these are the ferry times until March:

![Winter plan](https://ferries.example.com/winter.png?who=anna)

MEDIA:/home/anna/site-redesign/bookings-2026.xlsx`

function chat(): AcpTimeline {
  const timeline = timelineOf([turn(editStyles, { text })])
  const prompt = promptIds(timeline)[0]!
  const toolId = timeline.itemOrder.find(id => timeline.itemsById.get(id)?.kind === "tool-call")
  const withImage = insertImageGenerationSegment(timeline, {
    messageId: "picture",
    evidenceId: "picture",
    afterItemId: toolId,
    parts: [{ kind: "image", source: image, alt: "Mountains in the morning" }],
  })
  return upsertTranscriptMediaSegment(withImage, {
    turnId: prompt,
    evidenceId: "files",
    source: "brantlix-media",
    attachments: [
      file("/home/anna/site-redesign/bookings-2026.xlsx"),
      file("/home/anna/site-redesign/build/a page with quite a long name/ferries.html"),
      file("/home/anna/site-redesign/pictures.zip"),
      file("/home/anna/site-redesign/missing.md", "unavailable"),
      file("/home/anna/site-redesign/coming.md", "pending"),
    ],
  })
}

/** Simulates macOS, since Linux lists no programs in the menu. */
function withPrograms(): void {
  ;(window.desktopBridge as DesktopBridge).platform = "darwin"
  const program = (name: string) => ({ handlerId: name, name, isDefault: name === "Numbers" })
  Object.assign(fakeServices.files!, {
    listAttachmentOpenHandlers: () => ({
      ok: true,
      platform: "darwin",
      handlers: ["LibreOffice Calc", "Numbers", "Gnumeric"].map(program),
    }),
  })
}

export const mediaStates: Record<string, () => ChatStateSample> = {
  media: () => ({ session: finished(chat()) }),
  "media-open-with": () => {
    withPrograms()
    const pressValues = { name: "bookings-2026.xlsx" }
    return { session: finished(chat()), press: "fileCard.openWithFile", pressValues }
  },
  "media-many": () => {
    const data = new TextEncoder().encode(atob(image.split(",")[1]!))
    Object.assign(fakeServices.files!, { readBinary: () => ({ ok: true, data, mimeType: "image/svg+xml" }) })
    const paths = Array.from(
      { length: 12 },
      (_, index) => `/home/anna/site-redesign/drafts/start-page-${index}.svg`,
    )
    const text = paths.map((path, index) => `![Draft ${index}](file://${path})`).join("\n\n")
    return { session: finished(timelineOf([turn({ text })])) }
  },
  "media-of-the-user": () => {
    const thumbnail = { preview: image, fileSize: 18_840 }
    Object.assign(fakeServices, {
      media: {
        thumbnails: ({ paths }: { paths: { key: string }[] }) =>
          Object.fromEntries(paths.map(({ key }) => [key, thumbnail])),
      },
    })
    const timeline = timelineOf([turn(editStyles)])
    const prompt = timeline.itemsById.get(timeline.itemOrder[0]!) as AcpMessageSegment
    const files = ["a.png", "b.png", "notes.md"].map(name => file(`/home/anna/${name}`))
    const parts = [...prompt.parts, ...files]
    return { session: finished(upsertTimelineItem(timeline, { ...prompt, parts })) }
  },
}
