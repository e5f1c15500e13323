import { expect, test } from "vitest"
import { senderRole } from "./access-policy.ts"
import { configuredAccounts, findDefaultAccountId } from "./account-settings.ts"
import type { Channel, Incoming } from "./channel.ts"
import { admits, limitsOfChannel } from "./messengers/discord-servers.ts"
import { splitMessage } from "./split-message.ts"

const message = (id: string, more: Partial<Incoming> = {}): Incoming => ({
  id: "1",
  sender: { id },
  to: id,
  ...more,
})
const inGroup = (isForBot: boolean) => ({ group: { id: "g", isForBot } })

test.each([
  ["everybody", {}, message("7"), "guest"],
  ["allowFrom", {}, message("7"), undefined],
  ["allowFrom", { allowFrom: "7" }, message("7"), "user"],
  ["allowFrom", { allowFrom: ["*"] }, message("7"), "guest"],
  ["allowFrom", { allowFrom: ["+49 1", "+491"] }, message("491"), "user"],
  ["allowFrom", { dmPolicy: "open" }, message("7"), "guest"],
  ["everybody", { dmPolicy: "allowlist" }, message("7"), undefined],
  ["everybody", { dmPolicy: "pairing", allowFrom: ["7"] }, message("7"), undefined],
  ["allowFrom", {}, message("7", { sender: { id: "7", isOwner: true } }), "user"],
  ["everybody", { allowFrom: ["7"] }, message("7", inGroup(false)), undefined],
  ["everybody", { allowFrom: ["7"] }, message("7", inGroup(true)), "user"],
  ["everybody", { allowFrom: ["Ann"] }, message("7", { sender: { id: "7", name: "Ann" } }), "guest"],
] as const)(
  "with default access for %s and the settings %j, the sender of %j is %s",
  (hears, settings, incoming, expected) => {
    expect(senderRole({ defaultAccess: hears } as Channel, settings, incoming)).toBe(expected)
  },
)

test("an account doesn't inherit the channel's copy of the default account's settings", () => {
  const first = { appId: "1", domain: "lark", allowFrom: ["7"] }
  const feishu = { ...first, streaming: true, defaultAccount: "b", accounts: { a: { appId: "2" }, b: first } }
  expect(configuredAccounts({ channels: { feishu } }).map(({ fields }) => fields)).toEqual([
    { appId: "2", streaming: true },
    { ...first, streaming: true },
  ])
})

test.each([
  [" b ", ["a", "default", "b"], "b"],
  ["gone", ["a", "default"], "default"],
  [undefined, ["b", "a"], "a"],
  ["gone", [], "default"],
])(
  "for the defaultAccount %j and the accounts %j, the default account is %s",
  (defaultAccount, ids, expected) => {
    const accounts = Object.fromEntries(ids.map(id => [id, {}]))
    expect(findDefaultAccountId({ channels: { feishu: { defaultAccount, accounts } } }, "feishu")).toBe(
      expected,
    )
  },
)

const guilds = {
  open: {},
  some: {
    users: ["7"],
    channels: { a: {}, b: { roles: ["chief"], requireMention: false }, c: { enabled: false } },
  },
  limited: { channels: { a: { tools: { deny: ["exec"] } }, "*": {} } },
}

test.each([
  ["open", ["x"], "8", [], true],
  ["elsewhere", ["x"], "7", [], false],
  ["constructor", ["x"], "7", [], false],
  ["some", ["a"], "7", [], true],
  ["some", ["a"], "8", [], false],
  ["some", ["thread", "a"], "7", [], true],
  ["some", ["b"], "7", [], false],
  ["some", ["b"], "8", ["chief"], true],
  ["some", ["c"], "7", [], false],
  ["some", ["x"], "7", [], false],
  ["limited", ["a"], "7", [], false],
  ["limited", ["x"], "7", [], true],
])(
  "in the server %s, channel %j, the user %s with the roles %j is admitted: %s",
  (server, ids, user, roles, expected) => {
    const limits = limitsOfChannel({ guilds }, server, ids)
    expect(Boolean(limits && admits(limits, user, roles))).toBe(expected)
  },
)

test("splitMessage splits at paragraphs and lines, and never within a surrogate pair", () => {
  const pieces = (text: string, longest: number): string[] => {
    const [piece, rest] = splitMessage(text, longest)
    return rest ? [piece, ...pieces(rest, longest)] : [piece]
  }
  expect(pieces("One line.\n\nAnother one.\nAnd more", 16)).toEqual(["One line.", "Another one.", "And more"])
  expect(pieces("🙂🙂🙂", 3)).toEqual(["🙂", "🙂", "🙂"])
})
