/*
 * Sends the same scripted run of 50 steps to a long chat and to new ones, through one gateway, and
 * divides each time by the number of steps. The long chat is written to the home before the
 * gateway starts. As model and tool take no time, what remains is the gateway's own work.
 */
import { mkdtempSync } from "node:fs"
import { tmpdir } from "node:os"
import { join } from "node:path"
import { startGateway } from "../gateway/testing/gateway.ts"
import { spread } from "./measure/compare.ts"
import { writeLongSession } from "./measure/long-session.ts"

export const name = "What the gateway adds to each step of a run, in a long chat and in a new one"

const runs = 5
const steps = 50
const messageCount = 5000

/** Neither the model nor its tool takes time. */
export async function run(): Promise<string> {
  const home = mkdtempSync(join(tmpdir(), "tessro-bench-"))
  const long = "agent:main:long"
  writeLongSession(home, long, messageCount)
  const call = { tool: { name: "list", input: { step: "{n}" } } }
  const gateway = await startGateway({ home, turns: [[{ repeat: steps, steps: [call] }]] })
  // Times a whole run: 500 ms make 10 ms per step. What the gateway does once per run, at its
  // start and end, is spread over the steps.
  const timeStep = async (sessionKey: string, runId: string) => {
    const begun = performance.now()
    await gateway.call("chat.send", { sessionKey, message: "Go", idempotencyKey: runId })
    // The run is recognized by the key it was sent with, so every call needs an id of its own.
    await gateway.event("chat.admission", told => told.runId === runId && told.state === "completed")
    return (performance.now() - begun) / steps
  }
  try {
    // The first run loads the gateway's modules.
    await timeStep("agent:main:first", "first")
    const pairs: { new: number; long: number }[] = []
    for (let run = 0; run < runs; run++) {
      // Both are timed right after each other, and the ratio is taken within the pair: 12 ms
      // against 10 ms give 1.2. So a slow spell of the machine affects both sides. The new chat
      // gets a fresh key in every run, while the long one is used again.
      pairs.push({
        new: await timeStep(`agent:main:new-${run}`, `new-${run}`),
        long: await timeStep(long, `long-${run}`),
      })
    }
    return [
      `steps: in a chat of ${messageCount} messages ${spread(pairs.map(pair => pair.long / pair.new))} times as long as in a new one:`,
      `${spread(pairs.map(pair => pair.long))} ms against ${spread(pairs.map(pair => pair.new))} ms`,
    ].join(" ")
  } finally {
    await gateway.remove()
  }
}
