import { create } from "zustand"
import { persist } from "zustand/middleware"
import type { PlatformUserInfo, SignInResult } from "../../common/host/apiKey.ts"
import { resetChatStateForAccountSwitch } from "../chat-state/account-switch.ts"
import { errorMessage } from "../core/errors.ts"
import { hostApi } from "../core/host/host-api.ts"
import { sleep } from "../core/sleep.ts"
import { useProvidersStore } from "../core/stores/providers.ts"
import { useSettingsStore } from "../core/stores/settings.ts"

interface PlatformApiKeyStore {
  /** Whether `init` has finished. */
  initialized: boolean
  /** Whether the user is signed in. The key itself stays in the main process. */
  saved: boolean
  /** A sign-in is in progress. */
  validating: boolean
  error: string | null
  info: PlatformUserInfo | null

  /**
   * The platform's build settings, as `ApiKeyActions.status` describes them. They stay the same until the next start.
   */
  hasAddress: boolean
  wechatLoginScript: string
  transferImage: string
  utcOffset: string

  init: () => Promise<void>
  /** Makes the platform check the key. If it rejects the key, the user is signed out. */
  refreshInfo: () => Promise<PlatformUserInfo | null>
  /** Signs in with the key of a login that has just succeeded. If that fails, `error` says why. */
  acceptLogin: (apiKey: string) => Promise<boolean>
  /** Signs out. If that fails, the user stays signed in and `error` says why. */
  clear: () => Promise<boolean>

  // For extensions. No page uses these.
  /** Asks the main process again who is signed in. */
  refreshValue: () => Promise<void>
  /** Signs in with a key that the platform has to check first. */
  validate: (apiKey: string) => Promise<boolean>
}

const firstProfileWaitMs = 800
const profileWaitMs = 1500
const profileTries = 5

/**
 * Counts the starts and ends of sign-ins and sign-outs. If it has changed during a request, the response may be about
 * another user.
 */
let changeCount = 0

/** Returns the part of a profile that the sidebar shows. */
const cardOf = ({ userId, userName, nickName, avatar }: PlatformUserInfo): PlatformUserInfo => ({
  ...{ userId, userName, nickName, avatar },
})

/** Persisted, so that the first frame shows the user. `init` updates it. */
export const usePlatformApiKeyStore = create<PlatformApiKeyStore>()(
  persist(
    (set, get) => {
      /** Asks the main process who is signed in. Returns undefined if that has changed in the meantime. */
      const requestUser = async (verify: boolean) => {
        const countBefore = changeCount
        const response = await (verify ? hostApi.apiKey.value({ verify }) : hostApi.apiKey.value())
        if (countBefore !== changeCount) return undefined
        const { saved, info } = response
        // Offline, no new profile arrives, and the old one stays valid.
        set({ saved, info: saved ? (info ?? get().info) : null })
        return response
      }

      const signIn = async (request: () => Promise<SignInResult>, fallback: string) => {
        changeCount++
        set({ validating: true, error: null })
        const response = await request().catch(error => ({
          success: false as const,
          error: errorMessage(error),
        }))
        changeCount++
        if (!response.success) {
          set({ validating: false, saved: false, error: response.error || fallback })
          return null
        }
        resetChatStateForAccountSwitch()
        set({ validating: false, saved: true, error: null, info: response.info })
        useSettingsStore.setState({ setupComplete: false })
        useProvidersStore.getState().refreshProviderSnapshot().catch(console.error)
        return response
      }

      /** Polls for the user's profile, which the platform sends only some time after the sign-in. */
      const pollProfile = async () => {
        const current = changeCount
        for (let tries = 0; tries < profileTries; tries++) {
          await sleep(tries === 0 ? firstProfileWaitMs : profileWaitMs)
          if (current !== changeCount || !get().saved) return
          const info = await get().refreshInfo()
          if (info?.userId || info?.userName || info?.nickName) return
        }
      }

      return {
        initialized: false,
        saved: false,
        validating: false,
        error: null,
        info: null,
        hasAddress: false,
        wechatLoginScript: "",
        transferImage: "",
        utcOffset: "",

        init: async () => {
          try {
            const [status, user] = await Promise.all([hostApi.apiKey.status(), requestUser(false)])
            const { hasAddress, wechatLoginScript, transferImage, utcOffset } = status
            set({ initialized: true, hasAddress, wechatLoginScript, transferImage, utcOffset })
            if (user?.saved && !user.info) requestUser(true).catch(() => {})
          } catch (error) {
            set({ initialized: true, saved: false, info: null, error: errorMessage(error) })
          }
        },

        refreshValue: async () => {
          await requestUser(false).catch(() => {})
        },

        refreshInfo: async () => {
          try {
            const response = await requestUser(true)
            if (!response) return null
            set({ error: response.saved ? null : "API key verification failed" })
            return response.info
          } catch (error) {
            set({ error: errorMessage(error) })
            return null
          }
        },

        acceptLogin: async apiKey => {
          const response = await signIn(() => hostApi.apiKey.acceptLogin({ apiKey }), "API key 保存失败")
          if (response && !response.info) pollProfile().catch(console.error)
          return response !== null
        },

        validate: async apiKey =>
          (await signIn(() => hostApi.apiKey.validate({ apiKey }), "API key 校验失败")) !== null,

        clear: async () => {
          changeCount++
          const response = await hostApi.apiKey
            .clear()
            .catch(error => ({ success: false as const, error: errorMessage(error) }))
          changeCount++
          if (!response.success) {
            set({ error: response.error })
            return false
          }
          resetChatStateForAccountSwitch()
          set({ saved: false, info: null, error: null })
          return true
        },
      }
    },
    { name: "tessro-account", partialize: ({ saved, info }) => ({ saved, info: info && cardOf(info) }) },
  ),
)
