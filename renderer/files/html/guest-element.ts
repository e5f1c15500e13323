import type { DetailedHTMLProps, HTMLAttributes } from "react"

/** The desktop shell's element for an untrusted page. */
export interface GuestElement extends HTMLElement {
  isLoading(): boolean
}

/** When a load has failed; -3 is one that another has overtaken. */
export interface LoadFailure extends Event {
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
