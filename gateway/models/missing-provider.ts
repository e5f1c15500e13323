import type { Config } from "../config/config.ts"
import { ModelError } from "./model.ts"

/** The application makes such an id for each account: nobody sees it, and who adds the account again gets another. */
const isMadeUp = (provider: string) => /^(custom|ollama)-[^-]{8}$/.test(provider)

const anotherModel = (isOfChat: boolean) =>
  isOfChat ? "choose another model in this chat" : "choose another model for the agent on the page Agents"

/**
 * What helps when a provider no longer has a model. Once the settings name a newer one, chats and agents that chose the
 * old one still ask for it.
 */
export const adviceWhenGone = (isInSettings: boolean, isOfChat: boolean) =>
  isInSettings ? "enter another one in Settings → AI Providers" : anotherModel(isOfChat)

/** Says that a model's provider is gone, and what helps. */
export function missingProvider(
  provider: string,
  id: string,
  isOfChat: boolean,
  { models }: Config,
): ModelError {
  const isHidden = isMadeUp(provider)
  const model = isHidden ? id : `${provider}/${id}`
  const another = anotherModel(isOfChat)
  const wayOut = isHidden ? another : `${another}, or add the provider in Settings`
  // Without any provider there is no other model to choose.
  const hasOthers = Object.keys(models?.providers ?? {}).length > 0
  const advice = hasOthers ? wayOut : "add one in Settings → AI Providers"

  // Whole sentences: the application finds their translations by them.
  let told = `The provider "${provider}" of the model ${model} is not set up: ${advice}`
  if (isHidden) told = `The provider of the agent's model ${model} is gone: ${advice}`
  if (isOfChat) told = `The provider of this chat's model ${model} is gone: ${advice}`
  return new ModelError("other", told)
}

/**
 * The application reaches some providers through a proxy of its own, and puts port 0 there when it no longer knows where
 * they are. Nobody can listen on that port.
 */
export const hasLostAddress = (baseUrl = "") => baseUrl.startsWith("http://127.0.0.1:0/")

export const missingAddress = (name: string) =>
  new ModelError("other", `The address of ${name} is missing: enter it in Settings → AI Providers`)
