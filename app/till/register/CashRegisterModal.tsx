import { useEffect, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import { useSeesSummary } from '../../backoffice/registers/useSeesSummary'
import type { ClosedRegister } from '../../data/registers/closeRegister'
import type { RegisterSession } from '../../data/registers/session'
import { ClosedRegisterDialog } from './ClosedRegisterDialog'
import { CloseRegisterDialog } from './CloseRegisterDialog'
import { OpenRegisterDialog } from './OpenRegisterDialog'
import { releaseRegisterPromptHold } from './promptHold'

interface CashRegisterModalProps {
  mode: 'open' | 'close'
  onOpened: (register: RegisterSession) => void
  /** The register is closed, and its result is shown. */
  onClosed: () => void
  /** The result was read. */
  onDone: () => void
  onCancel: () => void
}

/** Opens a register with a counted float, or closes the current one with what is in the drawer. */
export function CashRegisterModal({ mode, onOpened, onClosed, onDone, onCancel }: CashRegisterModalProps) {
  const { loading, isOwnerOrAdmin } = usePermissions()
  const seesSummary = useSeesSummary()
  const [closed, setClosed] = useState<ClosedRegister | null>(null)
  useEffect(() => releaseRegisterPromptHold, [])

  if (closed) {
    const finish = () => {
      releaseRegisterPromptHold()
      onDone()
    }
    return <ClosedRegisterDialog closed={closed} onDone={finish} />
  }
  if (loading) return null
  if (mode === 'open') return <OpenRegisterDialog {...{ isOwnerOrAdmin, onOpened, onCancel }} />
  const showResult = (result: ClosedRegister) => {
    setClosed(result)
    onClosed()
  }
  return <CloseRegisterDialog {...{ seesSummary, onCancel }} onClosed={showResult} />
}
