import type { ChannelLoginPayloads } from "../../../../common/host-events.ts"

/** Notifies the page of a step of a login. */
export type NotifyPage = <Step extends keyof ChannelLoginPayloads>(
  step: Step,
  payload: ChannelLoginPayloads[Step],
) => void
