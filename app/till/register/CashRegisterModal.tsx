import { useEffect, useRef, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import { useSeesSummary } from '../../backoffice/registers/useSeesSummary'
import type { ClosedRegister } from '../../data/registers/closeRegister'
import { getCurrentSession } from '../../data/registers/currentSession'
import type { RegisterSession } from '../../data/registers/session'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { ClosedRegisterDialog } from './ClosedRegisterDialog'
import { CloseRegisterDialog } from './CloseRegisterDialog'
import { OpenRegisterDialog } from './OpenRegisterDialog'
import { releaseRegisterPromptHold } from './promptHold'

export interface CashRegisterModalProps {
  mode: 'open' | 'close'
  /** Without a register when one was open already. */
  onComplete(register?: RegisterSession): unknown
  /** The register is closed, and its result is shown. */
  onClosed?(): void
  /** The result was read. */
  onDone?(): void
  onCancel?(): void
  /** Also when a register is open: somebody opens another one. */
  forceShowOpenForm?: boolean
}

/** Opens a register with a counted float, or closes the current one with what is in the drawer. */
export function CashRegisterModal(props: CashRegisterModalProps) {
  const { mode, onComplete, onClosed, onDone, onCancel, forceShowOpenForm = false } = props
  const { loading, isOwnerOrAdmin } = usePermissions()
  const seesSummary = useSeesSummary()
  const [closed, setClosed] = useState<ClosedRegister | null>(null)
  const isNeeded = useIsNeeded(mode === 'close' || forceShowOpenForm, onComplete)
  useEffect(() => releaseRegisterPromptHold, [])

  if (closed) {
    const finish = () => {
      releaseRegisterPromptHold()
      if (onDone) onDone()
      else onComplete()
    }
    return <ClosedRegisterDialog closed={closed} onDone={finish} />
  }
  if (loading || !isNeeded) return null
  if (mode === 'open') return <OpenRegisterDialog {...{ isOwnerOrAdmin, onCancel }} onOpened={onComplete} />
  const showResult = (result: ClosedRegister) => {
    setClosed(result)
    onClosed?.()
  }
  return <CloseRegisterDialog {...{ seesSummary, onCancel }} onClosed={showResult} />
}

/** Somebody whose register is open already is not asked to count it again. */
function useIsNeeded(isAskedFor: boolean, onComplete: () => unknown): boolean {
  const [isNeeded, setNeeded] = useState(isAskedFor)
  const latest = useRef(onComplete)
  latest.current = onComplete
  useEffect(() => {
    if (isAskedFor) return
    let isShown = true
    getCurrentSession()
      .catch(error => logCaughtError('Error loading session', error, { level: 'error' }))
      .then(register => {
        if (!isShown) return
        if (register) latest.current()
        else setNeeded(true)
      })
    return () => {
      isShown = false
    }
  }, [isAskedFor])
  return isNeeded || isAskedFor
}
