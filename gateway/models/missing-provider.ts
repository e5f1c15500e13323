import type { Config } from "../config/config.ts"
import { ModelError, referenceTo } from "./model.ts"

/**
 * Whether the application has generated a provider's id for an account. Nobody sees such an id, and adding the account
 * again creates another one.
 */
const isGeneratedId = (provider: string) => /^(custom|ollama)-[^-]{8}$/.test(provider)

const anotherModel = (isOfChat: boolean) =>
  isOfChat ? "choose another model in this chat" : "choose another model for the agent on the page Agents"

/**
 * Returns what to do if a provider no longer has a model. If the settings already name a newer one, a chat or an agent
 * still asks for the old one.
 */
export const adviceWhenGone = (isInSettings: boolean, isOfChat: boolean) =>
  isInSettings ? "enter another one in Settings → AI Providers" : anotherModel(isOfChat)

/** Returns the error for a model whose provider is gone, with what to do about it. */
export function missingProviderError(
  provider: string,
  id: string,
  isOfChat: boolean,
  { models }: Config,
): ModelError {
  const isHidden = isGeneratedId(provider)
  const model = isHidden ? id : referenceTo({ provider, id })
  const another = anotherModel(isOfChat)
  const wayOut = isHidden ? another : `${another}, or add the provider in Settings`
  // Without any provider there is no other model to choose.
  const hasOthers = Object.keys(models?.providers ?? {}).length > 0
  const advice = hasOthers ? wayOut : "add one in Settings → AI Providers"

  // Written as whole sentences, by which the page finds their translations (`translateMessage`).
  let message = `The provider "${provider}" of the model ${model} is not set up: ${advice}`
  if (isHidden) message = `The provider of the agent's model ${model} is gone: ${advice}`
  if (isOfChat) message = `The provider of this chat's model ${model} is gone: ${advice}`
  return new ModelError("other", message)
}

/**
 * Whether the application no longer knows a provider's address. It reaches some through its own proxy, and then writes
 * port 0, on which nothing can listen.
 */
export const hasLostAddress = (baseUrl = "") => baseUrl.startsWith("http://127.0.0.1:0/")

export const missingAddressError = (name: string) =>
  new ModelError("other", `The address of ${name} is missing: enter it in Settings → AI Providers`)
