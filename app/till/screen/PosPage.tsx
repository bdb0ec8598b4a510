import { useEffect, useState } from 'react'
import { usePermissions } from '../../auth/permissions'
import type { SessionUser } from '../../auth/types'
import { posScopeKey } from '../../data/tillScope'
import { PaymentKeys } from '../payment/PaymentKeys'
import { DialogHost } from './DialogHost'
import { createTillStore, type TillScope } from './tillStore'

interface PosPageProps {
  user: SessionUser
  onBack: () => void
}

/** The till of one person in one branch: anybody else, or another branch, finds a till of his own. */
export function PosPage({ user, onBack }: PosPageProps) {
  const { id, business_id, branch_id } = user
  if (business_id == null || branch_id == null) return null
  return <TillScreen key={posScopeKey(user)} scope={{ id, business_id, branch_id }} onBack={onBack} />
}

function TillScreen({ scope }: { scope: TillScope; onBack: () => void }) {
  const [till] = useState(() => createTillStore(scope))
  const rights = usePermissions()
  useEffect(() => till.setState({ rights }), [till, rights])
  return (
    <div className="pos-page-fullscreen">
      <PaymentKeys till={till} />
      <DialogHost till={till} />
    </div>
  )
}
