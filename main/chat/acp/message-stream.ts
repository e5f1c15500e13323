import { Readable, type Writable } from "node:stream"
import {
  type AnyMessage,
  ndJsonStream,
  type SessionNotification,
  type Stream,
} from "@agentclientprotocol/sdk"
import { messageOf } from "../../core/text-of.ts"
import { acpLog } from "./acp-log.ts"
import { filterAcpStdout } from "./stdout-filter.ts"

/** A large image arrives in a single message. */
const maxMessageBytes = 256 * 1024 * 1024

/**
 * Returns the agent's standard streams as a message stream for the protocol's SDK. Session updates go to `onUpdate`
 * instead: the SDK rejects kinds and drops fields that it doesn't know, while the page understands more of them.
 */
export function openMessageStream(
  stdin: Writable,
  stdout: Readable,
  onUpdate: (params: SessionNotification) => void,
): Stream {
  const input = Readable.toWeb(stdout) as ReadableStream<Uint8Array>
  const { readable, writable } = ndJsonStream(writeTo(stdin), input.pipeThrough(filterAcpStdout()), {
    maxMessageBytes,
  })
  return { writable, readable: readable.pipeThrough(divertUpdates(onUpdate)) }
}

function divertUpdates(onUpdate: (params: SessionNotification) => void) {
  return new TransformStream<AnyMessage, AnyMessage>({
    transform(message, output) {
      if (!("method" in message) || message.method !== "session/update") return output.enqueue(message)
      try {
        onUpdate(message.params as SessionNotification)
      } catch (error) {
        acpLog.error(`A session update could not be handled: ${messageOf(error)}`)
      }
    },
  })
}

/** Makes a write to a child that has ended fail with the same error as a closed output. */
function writeTo(stdin: Writable): WritableStream<Uint8Array> {
  stdin.on("error", () => {})
  return new WritableStream({
    write: chunk =>
      new Promise((resolve, reject) => {
        stdin.write(chunk, error =>
          error ? reject(new Error("ACP connection closed", { cause: error })) : resolve(),
        )
      }),
  })
}
