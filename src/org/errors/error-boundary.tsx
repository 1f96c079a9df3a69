import { Component, type ErrorInfo, type PropsWithChildren, type ReactNode } from "react"
import { reportLog } from "./report"

type Props = PropsWithChildren<{
  fallback?: (error: Error, retry: () => void) => ReactNode
  /** After a failure the children are tried again when this changes. */
  retryFor?: unknown
}>

/** Keeps a component that fails while rendering from taking the page along. */
export class ErrorBoundary extends Component<Props, { error: Error | null }> {
  override state = { error: null as Error | null }

  static getDerivedStateFromError(error: Error) {
    return { error }
  }

  override componentDidCatch(error: Error, { componentStack }: ErrorInfo) {
    reportLog(componentStack)
    reportLog(error)
  }

  override componentDidUpdate(former: Props, { error }: { error: Error | null }) {
    if (error && former.retryFor !== this.props.retryFor) this.retry()
  }

  private readonly retry = () => this.setState({ error: null })

  override render(): ReactNode {
    const { error } = this.state
    if (error) return this.props.fallback?.(error, this.retry) ?? null
    return this.props.children
  }
}
