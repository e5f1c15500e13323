import { useChatStore } from "../chat-state/store.ts"
import { startNewChat } from "../chat-view/start-new-chat.ts"
import { startExtensions } from "../extensions/index.ts"
import { pages } from "../pages/index.ts"
import { isGatewayReady } from "./gateway-state.ts"
import { goTo } from "./go-to.ts"
import { hostEvents } from "./host/host-events.ts"
import { showKeyRing } from "./key-ring.ts"
import { followPageEvents } from "./page-events.ts"
import { findRoute } from "./routes.tsx"
import { leadsToSetup } from "./setup-redirect.ts"
import { useGatewayStore } from "./stores/gateway.ts"
import { useProvidersStore } from "./stores/providers.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { useUpdatesStore } from "./stores/updates.ts"

const retryMs = 3000

/** Its first request is the page's first: a version that was just installed counts as working from then on. */
function followUpdates() {
  useUpdatesStore.getState().init()
}

function loadSettings() {
  useSettingsStore
    .getState()
    .init()
    .catch(error => console.warn("Failed to initialize settings on startup:", error))
}

/** Without its first answer the page would hear nothing of the gateway, so it asks until there is one. */
function followGateway() {
  const retry = setInterval(() => {
    const { isInitialized, init } = useGatewayStore.getState()
    if (isInitialized) clearInterval(retry)
    else init()
  }, retryMs)
  useGatewayStore.getState().init()
  return () => clearInterval(retry)
}

function loadProviders() {
  useProvidersStore.getState().init()
}

/** The menus work in the wizard, too. Whatever they name would lead back to its first step. */
const isInSetup = () => leadsToSetup("/", useSettingsStore.getState().setupComplete)

/** The menus name all pages, also those that are still to come. */
const followNavigation = () =>
  hostEvents.onNavigate(path => {
    if (isInSetup()) return
    if (findRoute(path)) goTo(path)
    else console.warn(`There is no page at "${path}".`)
  })

const followKeyRing = () => hostEvents.onKeyRing(showKeyRing)

const followNewChat = () =>
  hostEvents.onNewChat(() => {
    if (!isInSetup()) startNewChat()
  })

/**
 * Typing waits for the gateway and its chats: the answers come while the first page's code is on its way and React
 * draws it. Some of the chats are known to that code alone.
 */
export async function askForChats(firstPage: Promise<unknown>): Promise<void> {
  useGatewayStore.getState().init()
  await firstPage
  if (isGatewayReady(useGatewayStore.getState().status)) await useChatStore.getState().loadSessions()
}

/** What begins with the window's page, in this order. A step can answer how it ends. */
const steps: (() => unknown)[] = [
  followUpdates,
  loadSettings,
  followGateway,
  loadProviders,
  followNavigation,
  followNewChat,
  followKeyRing,
  () => followPageEvents(pages),
  ...pages.flatMap(({ start }) => start ?? []),
  startExtensions,
]

export function startPage(): () => void {
  const ends = steps.map(start => start())
  return () => {
    for (const end of ends) if (typeof end === "function") end()
  }
}
