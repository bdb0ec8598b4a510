/*
 * Catches what the components below it throw while rendering and shows an explanation with ways
 * back in their place. An error passes through in two steps: the static method stores it so that
 * the replacement can render, then `componentDidCatch` adds the component stack and chooses
 * between reloading, waiting and logging. Whether the error stands for a missing application file
 * steers the wording, the button that stands out and what trying again does. React hands no errors
 * from event handlers or promises to a boundary.
 */
import { Component, type ErrorInfo, type ReactNode } from 'react'
import { Button } from '../../ui/controls/Button'
import { logger } from '../logger/logger'
import { isStaleChunkError, reloadForStaleChunk } from './staleFiles'

interface Failure {
  error: unknown
  componentStack?: string | null
}

/** Takes the place of a screen that failed, so that the rest of the application goes on. */
export class ErrorBoundary extends Component<
  {
    children: ReactNode
    /** For a small part of a screen: only a button takes its place. */
    small?: boolean
  },
  { failure: Failure | null; retryCount: number }
> {
  state = { failure: null as Failure | null, retryCount: 0 }

  /**
   * React calls this during rendering, so it must stay free of side effects. The result is merged
   * into the state, which is why `retryCount` survives a second failure.
   */
  static getDerivedStateFromError(error: unknown) {
    return { failure: { error } }
  }

  componentDidCatch(error: unknown, { componentStack }: ErrorInfo) {
    // The component stack is known only here, so the failure is stored a second time with it, for
    // the details on the screen.
    this.setState({ failure: { error, componentStack } })
    // A missing file is no fault of the program: reload when there is a network, and wait for one otherwise.
    if (isStaleChunkError(error) && (!navigator.onLine || reloadForStaleChunk())) return
    // A missing file gets this far only when the device is online and `reloadForStaleChunk`
    // refused, for example after its five reloads. Anything can be thrown, so a bare string or
    // null is wrapped to have a message and a stack for the log.
    const { message, stack } = error instanceof Error ? error : new Error(String(error))
    logger.critical('A screen failed and was replaced by the error boundary', error, {
      extraData: { componentStack, errorBoundary: true, errorMessage: message, errorStack: stack },
    })
  }

  tryAgain = () => {
    // A file that failed to load counts as missing for the life of the page, also once it could be had again.
    if (isStaleChunkError(this.state.failure?.error) && navigator.onLine) return location.reload()
    // Without a failure `render` returns the children again. If they throw once more, the boundary
    // comes back and shows the raised count.
    this.setState(({ retryCount }) => ({ failure: null, retryCount: retryCount + 1 }))
  }

  render() {
    const { failure, retryCount } = this.state
    if (!failure) return this.props.children
    const isStale = isStaleChunkError(failure.error)
    if (this.props.small) {
      return (
        <Button variant="danger" size="sm" title={explain(failure.error, isStale)} onClick={this.tryAgain}>
          Try Again
        </Button>
      )
    }
    return (
      <div role="alert" className="grid min-h-full grid-cols-1 place-items-center bg-bg p-4 text-ink">
        <div className="grid w-full max-w-120 grid-cols-1 gap-4 rounded-card bg-surface p-5">
          <h1 className="font-semibold text-lg">Something went wrong</h1>
          <p className="text-muted">{explain(failure.error, isStale)}</p>
          {retryCount > 0 && <p className="text-muted text-sm">Retry attempt: {retryCount}</p>}
          <div className="flex flex-wrap gap-2">
            <Button variant={isStale ? 'quiet' : 'primary'} size="lg" onClick={this.tryAgain}>
              Try Again
            </Button>
            <Button variant={isStale ? 'primary' : 'quiet'} size="lg" onClick={() => location.reload()}>
              Refresh Page
            </Button>
          </div>
          <details className="text-muted text-sm">
            <summary>Show error details</summary>
            <pre className="mt-2 max-h-60 overflow-auto whitespace-pre-wrap wrap-anywhere text-xs">
              {describe(failure)}
            </pre>
          </details>
        </div>
      </div>
    )
  }
}

function explain(error: unknown, isStale: boolean): string {
  // Missing files must be handled before the text patterns below: "Failed to fetch dynamically
  // imported module" would also match "Failed to fetch" and be blamed on the connection.
  if (isStale && !navigator.onLine) {
    return 'You appear to be offline. Reconnect to load this screen, or go back to a part of the app you already opened while online.'
  }
  if (isStale) {
    return 'The app was updated and this page is still using an old copy. Use Refresh to load the latest version.'
  }
  // The string form of an error begins with its name, so a QuotaExceededError is recognised even
  // when its message does not say so.
  const text = String(error)
  if (/NetworkError|Failed to fetch|timeout/.test(text)) {
    return 'Network connection issue detected. Please check your internet connection.'
  }
  if (/IndexedDB|QuotaExceededError/.test(text)) {
    return 'Database storage issue. Try clearing browser storage if problem persists.'
  }
  return 'An error occurred while loading the application.'
}

function describe({ error, componentStack }: Failure): string {
  const stack = error instanceof Error ? error.stack : null
  return [
    String(error || 'Unknown error'),
    stack && `Stack:\n${stack}`,
    componentStack && `Component Stack:${componentStack}`,
  ]
    .filter(Boolean)
    .join('\n\n')
}
