import { Suspense, useEffect, useRef } from 'react'
import { ErrorBoundary } from '../foundation/errors/ErrorBoundary'
import { emitAppEvent } from '../foundation/events'
import { isLowEndDevice } from '../foundation/performance'
import { LoadingArea } from '../ui/controls/Spinner'
import { PageContext } from '../ui/page/usePage'
import { leaveFullScreen } from './tillEntry'
import type { Page, Workspace } from './workspace'

/**
 * The till stays loaded behind the other pages, with the bill just as it was. Only a weak device needs its memory
 * back. A fault in it leaves the other pages standing.
 */
export function TillHost({
  till,
  isActive,
  workspace,
}: {
  till: Page
  isActive: boolean
  workspace: Workspace
}) {
  const wasOpened = useRef(false)
  wasOpened.current ||= isActive && !isLowEndDevice()

  useEffect(() => {
    if (isActive) emitAppEvent('posPageActivated')
    else leaveFullScreen()
  }, [isActive])

  return (
    <div data-pos-host data-pos-active={isActive ? '1' : '0'} hidden={!isActive} inert={!isActive}>
      {(isActive || wasOpened.current) && (
        <ErrorBoundary>
          <Suspense fallback={<LoadingArea />}>
            <PageContext value={workspace}>{till.draw(workspace)}</PageContext>
          </Suspense>
        </ErrorBoundary>
      )}
    </div>
  )
}
