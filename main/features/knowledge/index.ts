import type { HostService } from "../../../common/host-api.ts"
import { logger } from "../../core/logger.ts"
import type { Feature } from "../../core/startup/parts.ts"

let service: Promise<HostService<"knowledge">> | undefined

function vault() {
  service ??= import("./knowledge-service.ts").then(module => module.createKnowledgeHostService())
  return service
}

/** Notes in Markdown that the user keeps for the agents. */
export const knowledge: Feature = {
  name: "knowledge",
  host: () => ({
    knowledge: {
      vault: async () => (await vault()).vault(),
      tree: async () => (await vault()).tree(),
      read: async payload => (await vault()).read(payload),
      write: async payload => (await vault()).write(payload),
      delete: async payload => (await vault()).delete(payload),
      ingest: async payload => (await vault()).ingest(payload),
      search: async payload => (await vault()).search(payload),
      searchAll: async payload => (await vault()).searchAll(payload),
    },
  }),
  // What an agent or the user puts there before the page is first opened must not be taken for the old layout.
  start({ switches, gatewayPreparationFailure }) {
    if (switches.testMode || gatewayPreparationFailure) return
    vault()
      .then(notes => notes.vault())
      .catch(error => logger.warn("The folder of notes could not be prepared:", error))
  },
}
