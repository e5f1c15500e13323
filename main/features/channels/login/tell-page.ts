import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"

/** Shows a step of a login to the user. */
export type TellPage = <Step extends keyof ChannelLoginPayloads>(
  step: Step,
  payload: ChannelLoginPayloads[Step],
) => void
