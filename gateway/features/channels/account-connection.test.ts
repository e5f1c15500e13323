import { afterEach, beforeEach, expect, test, vi } from "vitest"
import { AccountConnection } from "./account-connection.ts"
import { type Channel, type Client, type Link, LoginRefused } from "./channel.ts"

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/**
 * Creates a connection to a messenger. Its first attempts to connect fail with these errors, in order, and the next one
 * succeeds.
 */
function createConnection(...errors: (Error | Promise<Error>)[]) {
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
  const connection = new AccountConnection(channel, settings, { received, changed })
  const after = (ms: number) => vi.advanceTimersByTimeAsync(ms)
  return { connection, links, client, received, changed, after }
}

const message = { id: "1", sender: { id: "7" }, to: "7", text: "Hello" }

test("connecting is retried with growing pauses, and a lost connection is reopened", async () => {
  const { connection, links, client, received, after } = createConnection(
    new Error("Away"),
    new Error("Still away"),
  )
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

test("a connection that is lost while it opens is retried, even if its client fails late", async () => {
  const end = Promise.withResolvers<Error>()
  const { connection, links, after } = createConnection(end.promise)
  connection.open().catch(() => {})
  await after(0)
  links[0]!.lost(new Error("Gone"))
  await after(10_000)
  end.resolve(new Error("Gone"))
  await after(0)
  expect(links).toHaveLength(2)
  expect(connection.isConnected).toBe(true)
})

test("a DNS error is reported as a missing connection, also to the caller of open", async () => {
  const { connection } = createConnection(new Error("Test: getaddrinfo EAI_AGAIN api.test"))
  await expect(connection.open()).rejects.toThrow(/^No connection to Test$/)
  expect(connection.problem).toBe("No connection to Test")
})

test("without a network, connecting is retried every 20 seconds", async () => {
  const away = Array.from({ length: 100 }, () => new Error("Test: getaddrinfo EAI_AGAIN api.test"))
  const { connection, links, after } = createConnection(...away)
  connection.open().catch(() => {})
  await after(600_000)
  const before = links.length
  await after(60_000)
  expect(links).toHaveLength(before + 3)
})

test("the reason for a refused reply is shown until a message is sent or received", async () => {
  const { connection, links, client, changed } = createConnection()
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

test("a refused login isn't retried, not even by another call of open", async () => {
  const { connection, links, after } = createConnection(new LoginRefused("Wrong key"))
  await expect(connection.open()).rejects.toThrow("Wrong key")
  await after(3_600_000)
  await expect(connection.open()).rejects.toThrow("Wrong key")
  expect(links).toHaveLength(1)
  expect(connection.status).toBe("error")
})

test("closing an account while it connects leaves no connection open", async () => {
  const { connection, client, after } = createConnection()
  const opening = connection.open()
  opening.catch(() => {})
  await connection.close()
  await expect(opening).rejects.toThrow("changed or switched off")
  await after(600_000)
  expect(connection.isConnected).toBe(false)
  expect(client.send).not.toHaveBeenCalled()
})
