import type { DetailedHTMLProps, HTMLAttributes } from "react"

/** The desktop shell's element for an untrusted HTML file. */
export interface GuestElement extends HTMLElement {
  isLoading(): boolean
}

/** The event of a failed load. The code is -3 if a newer load has replaced it. */
export interface LoadFailedEvent extends Event {
  errorCode: number
  isMainFrame: boolean
}

declare module "react" {
  namespace JSX {
    interface IntrinsicElements {
      "tessro-guest": DetailedHTMLProps<HTMLAttributes<GuestElement>, GuestElement> & {
        src: "about:blank"
        partition: string
      }
    }
  }
}
