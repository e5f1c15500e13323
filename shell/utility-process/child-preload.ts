import { isMainThread } from "node:worker_threads"
import { raiseConnectTimeout } from "../net/connect-timeout.ts"
import "../import-resolve-hook.ts"
import { endWithTheApplication } from "./end-with-the-application.ts"
import { openParentPort } from "./parent-port.ts"

// The first module of every utility process, loaded before its own script.
if (isMainThread && process.channel) {
  // Forked processes inherit `execArgv`, but have a channel of their own and must not load this module.
  const flag = process.execArgv.indexOf(import.meta.url)
  if (flag > 0) process.execArgv.splice(flag - 1, 2)

  raiseConnectTimeout()
  endWithTheApplication()
  process.parentPort = openParentPort()
}
