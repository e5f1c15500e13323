import "./host/bridge.ts"

/** "darwin", "win32", "linux" …; nothing outside the application's window. */
export const platform = () => window.desktopBridge?.platform
