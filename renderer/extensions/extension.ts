import type { ComponentType } from "react"
import type { GatewayStatus } from "../../common/gateway-status.ts"
import type { SkillRecord } from "../../common/skill-record.ts"
import type { ComposerAttachment } from "../chat-view/composer/draft-types.ts"

type Texts = { [key: string]: string | Texts }

interface NavItem {
  to: string
  icon: ComponentType<{ size?: number; className?: string; "aria-hidden"?: boolean }>
  /** Goes before `label`. */
  labelI18nKey?: string
  label?: string
  testId: string
}

export interface SettingsSection {
  /** 100 when absent. */
  order?: number
  [field: string]: unknown
}

export interface SendContext {
  text: string
  attachments?: ComposerAttachment[]
  targetAgentId?: string
}

/** Only `ok: false` holds a message back. */
export interface SendVerdict {
  ok: boolean
  /** Tells the user why. */
  message?: string
}

/** Adds to the window's page without a change to its code. Everything but the id can be left out. */
export interface RendererExtension {
  id: string
  setup?(): void | Promise<void>
  teardown?(): void
  /** By language and namespace. */
  i18nResources?: Record<string, Record<string, Texts>>
  sidebar?: { navItems?: NavItem[]; hiddenRoutes?: string[] }
  routes?: { routes: { path: string; component: ComponentType }[] }
  settings?: { sections: SettingsSection[] }
  skills?: { detailMetaComponents: ComponentType<{ skill: SkillRecord }>[] }
  chat?: {
    composerStatusComponents?: ComponentType<{ gatewayStatus: GatewayStatus }>[]
    /** Asked before each message. An error holds it back, too. */
    beforeSend?(context: SendContext): SendVerdict | undefined | Promise<SendVerdict | undefined>
  }
}
