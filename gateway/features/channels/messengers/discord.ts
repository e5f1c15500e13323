import { log } from "../../../core/log.ts"
import { defineChannel, foreignResponse, LoginRefused } from "../channel.ts"
import { incomingOf } from "./discord-message.ts"
import { letSocketsUseProxy } from "./websocket-proxy.ts"

const authenticationFailed = 4004
const disallowedIntents = 4014

export const discord = defineChannel({
  id: "discord",
  name: "Discord",
  credentials: { token: "DISCORD_BOT_TOKEN" },
  // Everybody whom the settings of the servers admit: see `incomingOf`.
  defaultAccess: "everybody",
  maxMessageLength: 2000,
  showsMarkdown: true,

  async connect({ login, settings }, link) {
    letSocketsUseProxy("discord.js", "@discordjs/ws")
    const { Client, Events, GatewayIntentBits: intent, Partials } = await import("discord.js")
    const api = process.env.BRANTLIX_DISCORD_URL
    const client = new Client({
      // Discord sends the text of messages that don't mention the bot only if "Message Content Intent" is enabled on
      // the bot's page for developers. Otherwise, it rejects a client that requests this text.
      intents: [
        intent.Guilds,
        intent.GuildMessages,
        intent.DirectMessages,
        ...(JSON.stringify(settings).includes('"requireMention":false') ? [intent.MessageContent] : []),
      ],
      partials: [Partials.Channel],
      allowedMentions: { parse: [] },
      ...(api && { rest: { api } }),
    })
    client.on(Events.Error, error => link.interrupted(error))
    client.on(Events.ShardError, error => link.interrupted(error))
    client.on(Events.ShardReconnecting, () => link.interrupted())
    client.on(Events.ShardReady, () => link.restored())
    client.on(Events.ShardResume, () => link.restored())
    client.on(Events.ShardDisconnect, ({ code }) => link.lost(disconnectError(code)))
    let last: Promise<unknown> = Promise.resolve()
    client.on(Events.MessageCreate, message => {
      // Handles the messages in order (a queue): for some, Discord has to be asked about their sender.
      last = last
        .then(() => incomingOf(message, settings))
        .then(incoming => incoming && link.receive(incoming))
        .catch(error => log.error(`A message from Discord was lost: ${error.message}`))
    })
    const ready = new Promise(resolve => client.once(Events.ClientReady, resolve))
    await client.login(login.token).catch(fail)
    await ready

    return {
      async send(to, text, repliedTo) {
        const [kind, id = ""] = to.split(":")
        const channel = kind === "user" ? await client.users.createDM(id) : await client.channels.fetch(id)
        if (!channel?.isSendable()) throw new Error(`Discord: nothing can be written to ${to}`)
        // On a server, the text refers to the message, since others write in between.
        const reply = repliedTo?.group && { messageReference: repliedTo.id, failIfNotExists: false }
        try {
          await channel.send({ content: text, reply })
        } catch (error) {
          // A bot without permission to read earlier messages can't reply to one either.
          if (!reply || typeof (error as { code?: unknown }).code !== "number") throw error
          await channel.send(text)
        }
      },
      async check() {
        await client.user!.fetch().catch(fail)
      },
      close: () => client.destroy(),
    }
  },
})

function fail(error: { code?: unknown; status?: number; message: string }): never {
  if (error.code === "TokenInvalid" || error.status === 401) throw disconnectError(authenticationFailed)
  // Discord's own errors have a numeric code. If something else responds with status 200, the package throws a
  // `TypeError`.
  const isFromDiscord = error.status ? typeof error.code === "number" : !(error instanceof TypeError)
  throw isFromDiscord
    ? new Error(`Discord can't be reached: ${error.message}`)
    : foreignResponse("Discord", error.status)
}

function disconnectError(code: number): Error {
  if (code === authenticationFailed)
    return new LoginRefused(
      "Discord refuses the bot token. Copy it again from the bot's page for developers.",
    )
  if (code === disallowedIntents)
    return new LoginRefused(
      'Discord lets the bot read only messages that mention it. Switch on "Message Content Intent" on its page for developers and restart the gateway, or switch on requireMention in the settings.',
    )
  return new Error(`Discord ended the connection (${code})`)
}
