import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { type Channel, type Client, type Link, LoginRefused } from "./channel.ts"
import { Connection } from "./connection.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Creates a connection to a messenger. Its first attempts to connect fail with these errors, in order, and the next one
 * succeeds.
 */
function begin(...errors: (Error | Promise<Error>)[]) {
  const links: Link[] = []
  const client: Client = { send: vi.fn(), check: vi.fn(), close: vi.fn() }
  const channel: Channel = {
    id: "test",
    name: "Test",
    credentials: {},
    defaultAccess: "everybody",
    maxMessageLength: 100,
    async connect(_, link) {
      links.push(link)
      const error = errors.shift()
      if (error) throw await error
      return client
    },
  }
  const received = vi.fn()
  const settings = {
    channelId: "test",
    accountId: "default",
    name: "default",
    configPath: "channels.test",
    fields: {},
  }
  const changed = vi.fn()
  const connection = new Connection(channel, settings, { received, changed })
  const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return { connection, links, client, received, changed, after }
}

const message = { id: "1", sender: { id: "7" }, to: "7", text: "Hello" }

test("a service that is away is asked again after growing pauses, and a broken connection is made anew", async () => {
  const { connection, links, client, received, after } = begin(new Error("Away"), new Error("Still away"))
  await expect(connection.open()).rejects.toThrow("Away")
  expect(connection).toMatchObject({ status: "disconnected", problem: "Away" })
  await after(1000)
  expect(links).toHaveLength(2)
  await after(1999)
  expect(links).toHaveLength(2)
  await after(1)
  expect(connection).toMatchObject({ status: "connected", problem: undefined })

  await after(120_000)
  links[2]!.lost(new Error("Gone"))
  expect(connection.status).toBe("disconnected")
  expect(client.close).toHaveBeenCalledOnce()
  await after(1000)
  links[2]!.receive(message)
  links[3]!.receive(message)
  expect(received).toHaveBeenCalledOnce()
  links[3]!.interrupted()
  await after(300_000)
  expect(links).toHaveLength(5)
})

test("one that is lost while it is being made is made anew, however long its client takes to end", async () => {
  const end = Promise.withResolvers<Error>()
  const { connection, links, after } = begin(end.promise)
  connection.open().catch(() => {})
  await after(0)
  links[0]!.lost(new Error("Gone"))
  await after(10_000)
  end.resolve(new Error("Gone"))
  await after(0)
  expect(links).toHaveLength(2)
  expect(connection.isConnected).toBe(true)
})

test("a computer without a network is told in plain words, also to who asked for the connection", async () => {
  const { connection } = begin(new Error("Test: getaddrinfo EAI_AGAIN api.test"))
  await expect(connection.open()).rejects.toThrow(/^No connection to Test$/)
  expect(connection.problem).toBe("No connection to Test")
})

test("without a network it is tried again every 20 seconds", async () => {
  const away = Array.from({ length: 100 }, () => new Error("Test: getaddrinfo EAI_AGAIN api.test"))
  const { connection, links, after } = begin(...away)
  connection.open().catch(() => {})
  await after(600_000)
  const before = links.length
  await after(60_000)
  expect(links).toHaveLength(before + 3)
})

test("why an answer was refused is told until one gets through or a message arrives", async () => {
  const { connection, links, client, changed } = begin()
  await connection.open()
  const refusal = "Test: You may not write here"
  const refuse = async () => {
    vi.mocked(client.send).mockRejectedValueOnce(new Error(refusal))
    changed.mockClear()
    await expect(connection.send("7", "Hello")).rejects.toThrow(refusal)
    expect(connection).toMatchObject({ status: "connected", problem: refusal })
    expect(changed).toHaveBeenCalledOnce()
  }
  await refuse()
  await connection.send("7", "Hello")
  expect(connection.problem).toBeUndefined()
  await refuse()
  links[0]!.receive(message)
  expect(connection.problem).toBeUndefined()
})

test("a refused login is not tried again, whoever asks", async () => {
  const { connection, links, after } = begin(new LoginRefused("Wrong key"))
  await expect(connection.open()).rejects.toThrow("Wrong key")
  await after(3_600_000)
  await expect(connection.open()).rejects.toThrow("Wrong key")
  expect(links).toHaveLength(1)
  expect(connection.status).toBe("error")
})

test("an account that is closed while it connects leaves no connection behind", async () => {
  const { connection, client, after } = begin()
  const opening = connection.open()
  opening.catch(() => {})
  await connection.close()
  await expect(opening).rejects.toThrow("changed or switched off")
  await after(600_000)
  expect(connection.isConnected).toBe(false)
  expect(client.send).not.toHaveBeenCalled()
})
