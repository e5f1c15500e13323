export type ProviderAuthMode = "api_key" | "oauth_device" | "oauth_browser" | "local"
/** The protocols that an account can choose. */
export type ProviderApiProtocol = "openai-completions" | "openai-responses" | "anthropic-messages"

/** Every protocol that the gateway speaks. */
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
  /** The name that the gateway's configuration had for this provider before there was an account of it. */
  runtimeKey?: string
  modelCatalog?: CatalogModel[]
  [field: string]: unknown
}

/** One way to reach models: a vendor with the user's key or sign-in. Its secrets are kept apart. */
export interface ProviderAccount {
  id: string
  vendorId: string
  label: string
  authMode?: ProviderAuthMode
  baseUrl?: string
  apiProtocol?: ProviderApiProtocol
  headers?: Record<string, string>
  /** What the gateway's configuration says about each request, such as `timeoutSeconds`. */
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

/** The legacy form of the same, in which stored files and some callers still have it. */
export interface ProviderConfig {
  id: string
  name: string
  /** The vendor's id. */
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
  /** Most of the key as asterisks. */
  keyMasked: string | null
}

export interface ProviderVendor {
  id: string
  name: string
  /** The environment variable that holds its key. */
  envVar?: string
  /** Whether the user has set it: an account needs no other key then. */
  hasKeyInEnvironment?: boolean
  defaultModelId?: string
  modelIdPlaceholder?: string
  defaultAuthMode?: ProviderAuthMode
  /** Whether its sign-in can be used: the application must be registered with the vendor. */
  canSignIn: boolean
  /** The page on which the user gets a key. */
  apiKeyUrl?: string
  /** Another address and model of the same vendor, for those who pay for its coding plan. */
  codePlan?: { baseUrl: string; modelId: string }
  providerConfig?: {
    baseUrl?: string
    api?: GatewayApiProtocol
    apiKeyEnv?: string
    headers?: Record<string, string>
    models?: CatalogModel[]
  }
}
