import type { ChildProcess } from "node:child_process"
import type { Readable, Writable } from "node:stream"
import type { CDPSession } from "puppeteer-core/internal/api/CDPSession.js"
import type { Connection } from "puppeteer-core/internal/cdp/Connection.js"

/**
 * `Connection` controls the browser, through its debugging protocol (CDP). `CDPSession` controls a page, a frame or a
 * worker in it, and has nothing to do with a chat.
 */
export type { CDPSession, Connection }

const silent = () => undefined

/**
 * Connects to the browser through its pipe. Imports only two files of Puppeteer, since the whole package takes 0.2 s.
 */
export async function connect(browser: ChildProcess): Promise<Connection> {
  const [{ Connection }, { PipeTransport }] = await Promise.all([
    import("puppeteer-core/internal/cdp/Connection.js"),
    import("puppeteer-core/internal/node/PipeTransport.js"),
  ])
  const [, , , toBrowser, fromBrowser] = browser.stdio
  const transport = new PipeTransport(toBrowser as Writable, fromBrowser as Readable, silent)
  const noTimeout = 0
  return new Connection("", transport, 0, noTimeout, false, undefined, silent)
}
