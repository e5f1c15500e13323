import { isHeaderValue } from "../../../../common/header-value.ts"
import { runtimeProviderKey, storedModelName, withoutProviderKey } from "../../../../common/model-refs.ts"
import type { ProviderAccount, ProviderApiProtocol } from "../../../../common/provider-account.ts"
import { isWebUrl } from "../../../core/is-web-url.ts"
import type { Subject } from "./subject.ts"

/** The values of the dialog's fields. */
export interface AccountDraft {
  label: string
  baseUrl: string
  apiProtocol: ProviderApiProtocol
  /** Empty to keep the stored key. */
  apiKey: string
  model: string
  userAgent: string
  /** One per line. */
  fallbackModels: string
  fallbackAccountIds: string[]
}

export function draftOf({ kind, vendor, account }: Subject): AccountDraft {
  const bare = (model: string) => (account ? withoutProviderKey(model, runtimeProviderKey(account)) : model)
  const defaultUrl = kind === "ollama" ? vendor.providerConfig?.baseUrl : undefined
  return {
    label: account?.label ?? "",
    baseUrl: account?.baseUrl || defaultUrl || "",
    apiProtocol: account?.apiProtocol ?? "openai-completions",
    apiKey: "",
    model: bare(account?.model ?? vendor.defaultModelId ?? ""),
    userAgent: Object.entries(account?.headers ?? {}).find(isUserAgent)?.[1] ?? "",
    fallbackModels: (account?.fallbackModels ?? []).map(bare).join("\n"),
    fallbackAccountIds: account?.fallbackAccountIds ?? [],
  }
}

/** Returns the first invalid field. */
export function faultyField({ kind, account, vendor }: Subject, draft: AccountDraft) {
  const { baseUrl, model, userAgent, apiKey } = draft
  // An empty URL is invalid only for custom accounts, since all others have a default.
  const needsUrl = kind === "custom" || (kind !== "signIn" && baseUrl.trim())
  if (needsUrl && !isWebUrl(baseUrl)) return "baseUrl"
  // A rejected key can be saved nevertheless, since the test can be wrong. Without any key, every request fails.
  const needsKey = kind === "key" && !account && !vendor.hasKeyInEnvironment
  if (needsKey && !apiKey.trim()) return "apiKey"
  if (!model.trim()) return "model"
  return isHeaderValue(userAgent) ? undefined : "userAgent"
}

export function accountOf(subject: Subject, draft: AccountDraft): ProviderAccount {
  const { id, kind, vendor } = subject
  const now = new Date().toISOString()
  const given = Object.entries(fieldsOf(subject, draft)).filter(([, value]) => Object.keys(value).length)
  const needsNoKey = kind === "ollama" || (kind === "custom" && !draft.apiKey.trim())
  return {
    id,
    vendorId: vendor.id,
    label: nameFor(subject, draft),
    authMode: needsNoKey ? "local" : "api_key",
    ...Object.fromEntries(given),
    enabled: true,
    isDefault: false,
    createdAt: now,
    updatedAt: now,
  }
}

/** Returns only what the user has changed: an account can have fields that the dialog doesn't show. */
export function accountChanges(subject: Subject, draft: AccountDraft): Partial<ProviderAccount> {
  const before: Record<string, unknown> = fieldsOf(subject, draftOf(subject))
  const isChanged = ([field, value]: [string, unknown]) =>
    JSON.stringify(value) !== JSON.stringify(before[field])
  return Object.fromEntries(Object.entries(fieldsOf(subject, draft)).filter(isChanged))
}

/** Returns the name of an account that the user hasn't named. */
export function nameFor({ vendor, kind }: Subject, { baseUrl }: AccountDraft): string {
  return kind === "custom" ? (URL.parse(baseUrl.trim())?.host ?? "") : vendor.name
}

function fieldsOf(subject: Subject, draft: AccountDraft) {
  const { kind, account } = subject
  const userAgent = draft.userAgent.trim()
  const otherHeaders = Object.entries(account?.headers ?? {}).filter(header => !isUserAgent(header))
  return {
    label: draft.label.trim() || nameFor(subject, draft),
    baseUrl: draft.baseUrl.trim(),
    ...(kind === "custom" && { apiProtocol: draft.apiProtocol }),
    model: storedName(draft.model.trim(), subject),
    headers: { ...Object.fromEntries(otherHeaders), ...(userAgent && { "User-Agent": userAgent }) },
    fallbackModels: linesOf(draft.fallbackModels).map(model => storedName(model, subject)),
    fallbackAccountIds: draft.fallbackAccountIds,
  }
}

/**
 * Returns how an account stores a typed model name. OpenRouter has no model "auto", but one called "openrouter/auto",
 * which is stored as "openrouter/openrouter/auto". The same holds for services with such names in their catalogue.
 */
function storedName(model: string, { vendor, account }: Subject): string {
  const key = account ? runtimeProviderKey(account) : vendor.id
  const catalog = account?.metadata?.modelCatalog ?? []
  const hasSuchNames = key === "openrouter" || catalog.some(({ id }) => id.startsWith(`${key}/`))
  return hasSuchNames && model.split("/").length === 2 ? storedModelName(model, key) : model
}

const isUserAgent = ([name]: [string, string]) => name.toLowerCase() === "user-agent"

const linesOf = (text: string) => [
  ...new Set(
    text
      .split("\n")
      .map(line => line.trim())
      .filter(Boolean),
  ),
]
