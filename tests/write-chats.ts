import { mkdirSync, writeFileSync } from "node:fs"
import { dirname, join } from "node:path"
import { gatewayFiles, type SampleChat } from "../renderer/dev/sample-chats.ts"

/** Writes chats into a home folder, in the gateway's format. */
export function writeChats(home: string, ...chats: SampleChat[]): void {
  for (const { path, text } of gatewayFiles(chats)) {
    const file = join(home, ".brantlix", path)
    mkdirSync(dirname(file), { recursive: true })
    writeFileSync(file, text)
  }
}
