import { Component, type ErrorInfo, type ReactNode } from "react"

interface State {
  hasError: boolean
  error?: unknown
}

/** Shows the error in place of the page if rendering fails. */
export class RenderErrorBoundary extends Component<{ children: ReactNode }, State> {
  override state: State = { hasError: false }

  static getDerivedStateFromError(error: unknown): State {
    return { hasError: true, error }
  }

  override componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    console.error("The page could not be rendered:", error, componentStack)
  }

  override render() {
    return this.state.hasError ? <ErrorScreen error={this.state.error} /> : this.props.children
  }
}

/** The text and colours depend neither on the translations nor on the theme, which may be what is broken. */
function ErrorScreen({ error }: { error: unknown }) {
  const { message, stack } = error instanceof Error ? error : { message: String(error), stack: "" }
  return (
    <div
      role="alert"
      // Focuses the screen, not its button: somebody who is typing would reload the page before reading the error.
      ref={screen => screen?.focus()}
      tabIndex={-1}
      className="flex h-screen flex-col items-start gap-4 overflow-auto p-8 font-mono outline-none"
      style={{ background: "#0b1020", color: "#fca5a5" }}
    >
      <h1 className="font-semibold text-[20px]">Something went wrong</h1>
      <pre className="whitespace-pre-wrap text-[13px] wrap-anywhere">
        {message}
        {"\n\n"}
        {stack}
      </pre>
      <button
        type="button"
        onClick={() => location.reload()}
        className="rounded-lg border border-current px-3 py-1.5 outline-current! hover:bg-white/10 active:bg-white/20"
      >
        Reload
      </button>
    </div>
  )
}
