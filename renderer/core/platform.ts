import "./host/bridge.ts"

/** Returns "darwin", "win32", "linux" and so on, or undefined outside of the application's window. */
export const platform = () => window.desktopBridge?.platform
