export type ProviderAuthMode = "api_key" | "oauth_device" | "oauth_browser" | "local"
/** The protocols that the user can choose for an account. */
export type ProviderApiProtocol = "openai-completions" | "openai-responses" | "anthropic-messages"

/**
 * The values that the application accepts for a provider's `api` in the gateway's configuration. The gateway itself
 * doesn't support "github-copilot", "bedrock-converse-stream" and "azure-openai-responses".
 */
export const gatewayApiProtocols = [
  "openai-completions",
  "openai-responses",
  "openai-codex-responses",
  "anthropic-messages",
  "google-generative-ai",
  "github-copilot",
  "bedrock-converse-stream",
  "ollama",
  "azure-openai-responses",
] as const
export type GatewayApiProtocol = (typeof gatewayApiProtocols)[number]

export interface CatalogModel {
  id: string
  name: string
  supportsVision?: boolean
  [field: string]: unknown
}

export interface ProviderMetadata {
  /** Set if the account was created from an entry in the gateway's configuration: the key of that entry. */
  runtimeKey?: string
  modelCatalog?: CatalogModel[]
  [field: string]: unknown
}

/** The user's access to the models of one vendor, with a key or a sign-in. Secrets are stored separately. */
export interface ProviderAccount {
  id: string
  vendorId: string
  label: string
  authMode?: ProviderAuthMode
  baseUrl?: string
  apiProtocol?: ProviderApiProtocol
  headers?: Record<string, string>
  /** Options for all requests, in the form of the gateway's configuration, such as `timeoutSeconds`. */
  request?: Record<string, unknown>
  model?: string
  fallbackModels?: string[]
  fallbackAccountIds?: string[]
  enabled: boolean
  isDefault: boolean
  metadata?: ProviderMetadata
  /** ISO times. */
  createdAt: string
  updatedAt: string
}

/** The legacy form of a `ProviderAccount`, which stored files and some callers still use. */
export interface ProviderConfig {
  id: string
  name: string
  /** The vendor id. */
  type: string
  baseUrl?: string
  apiProtocol?: ProviderApiProtocol
  headers?: Record<string, string>
  model?: string
  fallbackModels?: string[]
  fallbackProviderIds?: string[]
  enabled: boolean
  metadata?: ProviderMetadata
  createdAt: string
  updatedAt: string
}

export interface ProviderKeyInfo {
  hasKey: boolean
  /** The key, with asterisks in place of most characters. */
  keyMasked: string | null
}

export interface ProviderVendor {
  id: string
  name: string
  /** The environment variable for the vendor's key. */
  envVar?: string
  /** Whether the user has set `envVar`. Then an account needs no key. */
  hasKeyInEnvironment?: boolean
  defaultModelId?: string
  modelIdPlaceholder?: string
  defaultAuthMode?: ProviderAuthMode
  /**
   * Whether the user can sign in instead of entering a key. For that, the application must be registered with the
   * vendor.
   */
  canSignIn: boolean
  /** The URL of the page on which the user can create a key. */
  apiKeyUrl?: string
  /** Another base URL and model of the vendor, for subscribers of its coding plan. */
  codePlan?: { baseUrl: string; modelId: string }
  providerConfig?: {
    baseUrl?: string
    api?: GatewayApiProtocol
    apiKeyEnv?: string
    headers?: Record<string, string>
    models?: CatalogModel[]
  }
}
