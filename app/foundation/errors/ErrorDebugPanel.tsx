/*
 * Lists the errors that `debugLog` keeps in local storage, with buttons to copy, clear and enlarge
 * the list. The panel works on a copy taken when it mounts, so errors saved later appear after the
 * next load of the page.
 */
import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { clearSavedErrors, getSavedErrors, type SavedError } from './debugLog'

/** The saved errors on the screen itself, for devices without developer tools: the address asks with `debug=errors`. */
export function ErrorDebugPanel() {
  const [errors, setErrors] = useState(getSavedErrors)
  const [isExpanded, setExpanded] = useState(false)
  // This return has to stay below the hooks, because React needs the same hooks in the same order
  // at each render.
  if (new URLSearchParams(location.search).get('debug') !== 'errors') return null

  async function copyAll() {
    const text = errors
      .map(error => `${firstLine(error, 'no user')}\n${error.message}\n${error.stack}\n---`)
      .join('\n\n')
    // Browsers offer no clipboard on pages without a secure context. The optional chain then
    // yields undefined, and a refused write is swallowed, so neither ends in an unhandled
    // rejection that would itself be saved as an error.
    await navigator.clipboard?.writeText(text).catch(() => undefined)
    setExpanded(false)
  }

  return (
    <section className="fixed inset-x-0 bottom-0 z-400 grid gap-2 border-line border-t bg-surface p-3 text-ink text-xs">
      {errors.length === 0 ? (
        <p>No errors captured yet. Use the app (e.g. login) then check again.</p>
      ) : (
        <>
          <div className="flex flex-wrap items-center gap-2">
            <h2 className="flex-1 font-semibold text-sm">
              Last {errors.length} error(s) (iPhone crash debug)
            </h2>
            <Button size="sm" variant="quiet" onClick={copyAll}>
              Copy all
            </Button>
            <Button
              size="sm"
              variant="quiet"
              onClick={() => {
                // Storage and state are separate copies: clearing one alone would leave the list
                // on the screen or bring it back at the next load.
                clearSavedErrors()
                setErrors([])
              }}
            >
              Clear
            </Button>
            <Button size="sm" variant="quiet" onClick={() => setExpanded(!isExpanded)}>
              {isExpanded ? 'Collapse' : 'Expand'}
            </Button>
          </div>
          <pre
            className="overflow-auto whitespace-pre-wrap wrap-anywhere"
            style={{ height: isExpanded ? 400 : 120 }}
          >
            {errors.map(error => `${firstLine(error)}\n${error.message}\n${error.stack}`).join('\n\n')}
          </pre>
        </>
      )}
      <p className="text-muted">
        {errors.length === 0
          ? 'Remove ?debug=errors from URL to hide this.'
          : 'Remove ?debug=errors from URL to hide this panel.'}
      </p>
    </section>
  )
}

/**
 * Empty parts drop out together with their separator: without an email the copied text ends in "|
 * no user", while the list on the screen shows just time and type.
 */
function firstLine({ timestamp, type, email }: SavedError, nobody = ''): string {
  return [`[${timestamp}] ${type}`, email || nobody].filter(Boolean).join(' | ')
}
