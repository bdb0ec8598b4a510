/*
 * Shows the details of the chosen business as a read-only card, with an Edit button where the
 * parent allows it. Without a business it shows the fault if there is one, and otherwise tells
 * loading apart from nothing being selected.
 */
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Icon } from '../../ui/controls/Icon'
import { building } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import type { Business } from '../types'

interface BusinessCardProps {
  business: Business | null
  fault: string
  /** A business is chosen, and its details are on their way. */
  isExpected: boolean
  /**
   * Left out for those who may not edit.
   */
  onEdit?: () => void
}

export function BusinessCard({ business, fault, isExpected, onEdit }: BusinessCardProps) {
  // Needs both a loaded business and a handler, so there is no Edit button while the details are
  // loading.
  const edit = business && onEdit && (
    <Button variant="quiet" onClick={onEdit}>
      Edit
    </Button>
  )
  return (
    <Card title="Business" icon={<Icon of={building} />} headerExtra={edit}>
      <Message isFault>{fault}</Message>
      {business && <Details {...business} />}
      {!business && !fault && (
        <p className="text-muted">
          {isExpected
            ? 'Loading business details...'
            : 'No business selected. Use + Actions to add a business.'}
        </p>
      )}
    </Card>
  )
}

/**
 * Missing values show as a dash, except the currency, which falls back to LKR first. A business
 * with neither city nor currency shows "—" and "LKR".
 */
function Details({ business_name, email, phone, address, city, currency }: Business) {
  const rows = { Name: business_name, Email: email, Phone: phone, Address: address, City: city }
  return (
    <dl className="grid gap-3">
      {Object.entries({ ...rows, Currency: currency || 'LKR' }).map(([name, value]) => (
        <div key={name}>
          <dt className="text-sm text-muted">{name}</dt>
          <dd className="text-md [overflow-wrap:anywhere]">{value || '—'}</dd>
        </div>
      ))}
    </dl>
  )
}
