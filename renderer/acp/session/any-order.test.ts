import { afterEach, expect, test } from "vitest"
import { SimulatedHost } from "./testing/simulated-host.ts"
import { placeOf, startTestPage, type TestPage } from "./testing/test-kit.ts"

const chats = ["agent:main:a", "agent:main:b", "agent:main:c"]
let page: TestPage

afterEach(() => page.host.remove())

/** Returns a random number generator with a fixed seed. Its results are integers from 0 to below `limit`. */
function createDice(seed: number) {
  let state = seed
  return (limit: number) => {
    state = (Math.imul(state, 1664525) + 1013904223) >>> 0
    return Math.floor((state / 2 ** 32) * limit)
  }
}

test.each(Array.from({ length: 25 }, (_, index) => index + 1))(
  "no random order of events loses a chat's text or shows it in another chat (seed %i)",
  async seed => {
    page = await startTestPage()
    const host = new SimulatedHost(page)
    const roll = createDice(seed)
    const pick = <Item>(items: readonly Item[]) => items[roll(items.length)]
    const written = new Map<string, string>()
    const refused = new Set<string>()

    const open = (sessionKey: string) => {
      if (page.session().activeSessionKey !== sessionKey) page.session().loadSession(placeOf(sessionKey))
    }
    const write = async () => {
      const { activeSessionKey: sessionKey } = page.session()
      if (!sessionKey) return
      const message = `question ${written.size + 1}`
      written.set(message, sessionKey)
      const prompt = { sessionKey, cwd: "/w", message, messageId: message }
      if (!(await page.session().sendPrompt(prompt))) refused.add(message)
    }
    const retry = () => {
      const failed = Object.entries(page.session().promptDeliveries).filter(
        ([, { status }]) => status === "failed",
      )
      const [messageId] = pick(failed) ?? []
      if (messageId) page.session().retryPrompt(messageId)
    }
    const withRun = (change: (run: (typeof host.runs)[number]) => void) => () => {
      const run = pick(host.runs)
      if (run) change(run)
    }
    const deliverSome = () => host.deliver(1 + roll(4))
    const speak = withRun(run => host.speak(run))
    const events = [
      ...[deliverSome, deliverSome, deliverSome, deliverSome, speak, speak, speak, write, write],
      ...[() => open(pick(chats)!), () => page.host.frame(), retry, () => page.session().cancel()],
      ...[withRun(run => host.end(run)), withRun(run => host.end(run, "no model"))],
      ...[withRun(run => host.breakConnection(run)), withRun(run => !run.answer && host.block(run))],
      ...[withRun(run => run.answer && host.losePrompt(run)), () => page.session().continueRun()],
    ]
    open(chats[0]!)
    for (let step = 0; step < 80; step++) {
      pick(events)!()
      await page.host.settled()
    }

    const rest = async () => {
      do {
        for (const run of host.runs) host.end(run)
        await host.deliver()
        page.host.frame()
        await page.host.settled()
      } while (!host.isQuiet)
    }
    await rest()
    const found = new Set<string>()
    for (const chat of [...chats, ...chats]) {
      open(chat)
      await rest()
      const lines = page.shown()
      expect(page.session()).toMatchObject({ sending: false, loading: false, recovering: false })
      // A rejected prompt is back in the composer. Only the transcript may still contain it.
      const isMeant = (line: string) => !refused.has(line.slice(2))
      const transcript = host.transcript(chat)
      const left = [...transcript]
      const said = lines.flatMap(line => {
        const text = line.replace(" (failed)", "")
        const isKnown = left.includes(text)
        if (isKnown) left.splice(left.indexOf(text), 1)
        // If a prompt is retried after another one that never reached the agent, the page shows it twice.
        return isKnown || (text === line && !transcript.includes(text)) ? [text] : []
      })
      expect(said.filter(isMeant)).toEqual(transcript.filter(isMeant))
      for (const [message, sessionKey] of written) {
        if (lines.some(line => line.startsWith(`> ${message}`)) && sessionKey === chat) found.add(message)
      }
    }
    expect([...written.keys()].filter(message => !found.has(message) && !refused.has(message))).toEqual([])
  },
)
