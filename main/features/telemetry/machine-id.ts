import { createHash, randomUUID } from "node:crypto"
import { readFile } from "node:fs/promises"

const systemFiles = ["/etc/machine-id", "/var/lib/dbus/machine-id"]

/**
 * Returns an id that identifies this machine. The system's own id is hashed, since it would identify the machine to
 * other services as well.
 */
export async function readMachineId(): Promise<string> {
  for (const file of systemFiles) {
    const id = (await readFile(file, "utf8").catch(() => "")).trim()
    if (id) return createHash("sha256").update(`tessro${id}`).digest("hex")
  }
  return randomUUID()
}
