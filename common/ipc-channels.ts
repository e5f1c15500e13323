/** The channel of the page's requests. Only those on the `legacyInvokeChannels` have channels of their own. */
export const hostInvokeChannel = "host:invoke"

/**
 * The channels on which the main process sends events to the page. Besides these, the bridge only allows logins of
 * messaging channels ("channel:…") and extensions ("ext:…").
 */
export const hostEventChannels = {
  gateway: {
    statusChanged: "gateway:status-changed",
    message: "gateway:message",
    notification: "gateway:notification",
    healthChanged: "gateway:health-changed",
    presenceChanged: "gateway:presence-changed",
    chatMessage: "gateway:chat-message",
    channelStatus: "gateway:channel-status",
    exit: "gateway:exit",
    error: "gateway:error",
  },
  chat: {
    runtimeEvent: "chat:runtime-event",
    cronResult: "chat:cron-result",
    admission: "chat:admission",
    acpRunRecovery: "chat:acp-run-recovery",
    acpSessionUpdate: "chat:acp-session-update",
    acpPermissionRequest: "chat:acp-permission-request",
  },
  oauth: {
    code: "oauth:code",
    success: "oauth:success",
    error: "oauth:error",
  },
  updates: {
    statusChanged: "update:status-changed",
    autoInstallCountdown: "update:auto-install-countdown",
  },
  app: {
    navigate: "navigate",
    newChat: "new-chat",
    brantlixCliInstalled: "brantlix:cli-installed",
    keyRing: "key-ring",
  },
} as const
