/*
 * Runs the application as a child process and reads its output line by line until one reports the
 * first paint. The caller gets the time up to that line, with functions that read the memory and
 * end the process. The settings are written before the start, so that they are there when the
 * application looks for them.
 */
import { execFileSync, spawn } from "node:child_process"
import { once } from "node:events"
import { mkdirSync, writeFileSync } from "node:fs"
import { join } from "node:path"
import { createInterface } from "node:readline"

interface StartedApplication {
  /** Milliseconds since the start of the process. */
  firstPaint: number
  /** Returns the main process's memory in MB. */
  memory(): number
  quit(): Promise<void>
}

/** Starts the built application with a home folder of its own and without the gateway. */
export async function startWithoutGateway(home: string): Promise<StartedApplication> {
  const userData = join(home, ".config", "tessro")
  mkdirSync(userData, { recursive: true })
  writeFileSync(join(userData, "settings.json"), '{ "gatewayAutoStart": false }')

  const start = performance.now()
  const application = spawn(process.execPath, [join(import.meta.dirname, "../../main/index.ts")], {
    env: { ...process.env, HOME: home, XDG_CONFIG_HOME: "", TESSRO_E2E_SKIP_SETUP: "1" },
    stdio: ["ignore", "pipe", "ignore"],
  })
  for await (const line of createInterface({ input: application.stdout })) {
    if (line.includes("First paint")) break
  }
  const firstPaint = performance.now() - start
  // The loop also ends when the output does, without any paint.
  if (application.exitCode !== null) throw new Error("The application ended before it had painted anything.")
  // Leaving the loop closes the reader, which pauses the stream. Unless it flows again, the pipe
  // fills up and can block the application.
  application.stdout.resume()

  return {
    firstPaint,
    // `ps` reports kilobytes: 204,800 become 200 MB.
    memory: () => Number(execFileSync("ps", ["-o", "rss=", "-p", String(application.pid)])) / 1024,
    async quit() {
      application.kill("SIGTERM")
      // After an exit, the event wouldn't come again, and waiting for it would never end.
      if (application.exitCode === null) await once(application, "exit")
    },
  }
}
