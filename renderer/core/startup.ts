import { useChatStore } from "../chat-state/use-chat-store.ts"
import { startNewChat } from "../chat-view/start-new-chat.ts"
import { startExtensions } from "../extensions/index.ts"
import { pages } from "../pages/index.ts"
import { isGatewayReady } from "./gateway-state.ts"
import { goTo } from "./go-to.ts"
import { hostEvents } from "./host/host-events.ts"
import { handleKeyRingEvent } from "./key-ring.ts"
import { subscribePages } from "./page-events.ts"
import { findRoute } from "./routes.tsx"
import { redirectsToSetup } from "./setup-redirect.ts"
import { useGatewayStore } from "./stores/gateway.ts"
import { useProvidersStore } from "./stores/providers.ts"
import { useSettingsStore } from "./stores/settings.ts"
import { useUpdatesStore } from "./stores/updates.ts"

const retryMs = 3000

/** Comes first, since the first request of `init` confirms to the updater that a newly installed version works. */
function followUpdates() {
  useUpdatesStore.getState().init()
}

function loadSettings() {
  useSettingsStore
    .getState()
    .init()
    .catch(error => console.warn("Failed to initialize settings on startup:", error))
}

/** Retries until the gateway's status has arrived, since the store subscribes to the gateway's events only then. */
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

/** Whether the setup wizard is open. The menus work there, too, but any page would lead back to the first step. */
const isInSetup = () => redirectsToSetup("/", useSettingsStore.getState().setupComplete)

const followNavigation = () =>
  hostEvents.onNavigate(path => {
    if (isInSetup()) return
    if (findRoute(path)) goTo(path)
    else console.warn(`There is no page at "${path}".`)
  })

const followKeyRing = () => hostEvents.onKeyRing(handleKeyRingEvent)

const followNewChat = () =>
  hostEvents.onNewChat(() => {
    if (!isInSetup()) startNewChat()
  })

/**
 * Requests the gateway's status and the list of chats while the first page is still loading and rendering, since typing
 * and sending have to wait for them. The list needs the first page's code, which alone knows some of the chats.
 */
export async function prefetchChats(firstPage: Promise<unknown>): Promise<void> {
  useGatewayStore.getState().init()
  await firstPage
  if (isGatewayReady(useGatewayStore.getState().status)) await useChatStore.getState().loadSessions()
}

/** Runs in this order when the page starts. A step can return the function that ends it. */
const steps: (() => unknown)[] = [
  followUpdates,
  loadSettings,
  followGateway,
  loadProviders,
  followNavigation,
  followNewChat,
  followKeyRing,
  () => subscribePages(pages),
  ...pages.flatMap(({ start }) => start ?? []),
  startExtensions,
]

export function startPage(): () => void {
  const ends = steps.map(start => start())
  return () => {
    for (const end of ends) if (typeof end === "function") end()
  }
}
