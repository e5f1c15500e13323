import type { HostService } from "../../common/host-api.ts"
import type { UpdateStatus } from "../../common/update-status.ts"
import { sleep } from "../core/sleep.ts"
import { urlOptions } from "./url-options.ts"

/** With "?update=offered" in the page's URL, there is a newer version to download. */
const isOffered = urlOptions.get("update") === "offered"

const info = {
  version: "0.3.0",
  releaseDate: "2026-12-01T09:00:00.000Z",
  releaseNotes: "- Chats open faster\n- A proxy can ask for a login",
}
const total = 73_400_320
let status: UpdateStatus = isOffered ? { status: "available", info } : { status: "idle" }

function show(next: UpdateStatus) {
  status = next
  window.sendHostEvent("update:status-changed", status)
}

export const fakeUpdates: HostService<"updates"> = {
  version: () => "0.2.0",
  status: () => status,
  async check() {
    show({ status: "checking" })
    await sleep(600)
    show(isOffered ? { status: "available", info } : { status: "not-available" })
    return { success: true, status }
  },
  async download() {
    for (let percent = 0; percent <= 100; percent += 4) {
      const progress = {
        total,
        delta: total / 25,
        transferred: (total * percent) / 100,
        percent,
        bytesPerSecond: 9e6,
      }
      show({ status: "downloading", progress })
      await sleep(200)
    }
    show({ status: "downloaded", info })
    return { success: true }
  },
  install: () => ({ success: false, error: "The fake bridge has nothing to install", status }),
  setChannel: () => ({ success: true }),
  setAutoDownload: () => ({ success: true }),
  cancelAutoInstall: () => ({ success: true }),
}
