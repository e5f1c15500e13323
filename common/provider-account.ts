export type ProviderAuthMode = "api_key" | "oauth_device" | "oauth_browser" | "local"
export type ProviderApiProtocol = "openai-completions" | "openai-responses" | "anthropic-messages"

export interface CatalogModel {
  id: string
  name: string
  supportsVision?: boolean
  [field: string]: unknown
}

export interface ProviderMetadata {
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

/** The older form of the same, in which stored files and some callers still have it. */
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
  defaultModelId?: string
  modelIdPlaceholder?: string
  defaultAuthMode?: ProviderAuthMode
  providerConfig?: {
    baseUrl?: string
    api?: ProviderApiProtocol
    apiKeyEnv?: string
    headers?: Record<string, string>
    models?: CatalogModel[]
  }
}
