import type { ComponentType } from "react"
import type { GatewayStatus } from "../../common/gateway-status.ts"
import type { SkillRecord } from "../../common/skill-record.ts"
import type { ComposerAttachment } from "../chat-view/composer/draft-types.ts"

type Texts = { [key: string]: string | Texts }

interface NavItem {
  to: string
  icon: ComponentType<{ size?: number; className?: string; "aria-hidden"?: boolean }>
  /** Takes precedence over `label`. */
  labelI18nKey?: string
  label?: string
  testId: string
}

export interface SettingsSection {
  /** Defaults to 100. */
  order?: number
  [field: string]: unknown
}

export interface SendContext {
  text: string
  attachments?: ComposerAttachment[]
  targetAgentId?: string
}

/** Only `ok: false` blocks the message. */
export interface SendVerdict {
  ok: boolean
  /** The reason, which the user sees. */
  message?: string
}

/** Extends the window's page without changes to its code. */
export interface RendererExtension {
  id: string
  setup?(): void | Promise<void>
  teardown?(): void
  /** Translations, by language and namespace. */
  i18nResources?: Record<string, Record<string, Texts>>
  sidebar?: { navItems?: NavItem[]; hiddenRoutes?: string[] }
  routes?: { routes: { path: string; component: ComponentType }[] }
  settings?: { sections: SettingsSection[] }
  skills?: { detailMetaComponents: ComponentType<{ skill: SkillRecord }>[] }
  chat?: {
    composerStatusComponents?: ComponentType<{ gatewayStatus: GatewayStatus }>[]
    /** Called before each message is sent. An error blocks the message, too. */
    beforeSend?(context: SendContext): SendVerdict | undefined | Promise<SendVerdict | undefined>
  }
}
