import type { HostService } from "../../../common/host-api.ts"
import { lazyActions } from "../../core/host-api/lazy-actions.ts"
import { logger } from "../../core/logger.ts"
import type { Feature } from "../../feature.ts"

let service: Promise<HostService<"knowledge">> | undefined

function getService() {
  service ??= import("./knowledge-service.ts").then(module => module.createKnowledgeHostService())
  return service
}

/** Notes in Markdown that the user keeps for the agents. */
export const knowledge: Feature = {
  name: "knowledge",
  host: () => ({
    knowledge: lazyActions(
      ["vault", "tree", "read", "write", "delete", "ingest", "search", "searchAll"],
      getService,
    ),
  }),
  // Prepares the vault at the start: notes that an agent or the user stores before the page is first opened must not be
  // taken for the old layout.
  start({ switches, gatewayBackupFailure }) {
    if (switches.testMode || gatewayBackupFailure) return
    getService()
      .then(notes => notes.vault())
      .catch(error => logger.warn("The folder of notes could not be prepared:", error))
  },
}
