/*
 * Lists what the session holds about the person, as pairs of label and value, without asking the
 * server.
 */
import type { SessionUser } from '../auth/types'
import { Card } from '../ui/controls/Card'

/** Who is signed in on this device. */
export function ProfilePage({ user }: { user: SessionUser }) {
  // The order here is the order on the card. A pair with an empty or missing value is left out
  // below, label and all.
  const facts = [
    ['Name', user.full_name],
    ['Username', user.username],
    ['Email', user.email],
    ['Role', user.role],
    ['Branch', user.branch_name],
  ]
  return (
    <Card>
      <dl className="grid gap-4 sm:grid-cols-2">
        {facts.map(
          ([name, value]) =>
            value && (
              <div key={name}>
                <dt className="text-muted text-sm">{name}</dt>
                <dd className="break-words text-md">{value}</dd>
              </div>
            ),
        )}
      </dl>
    </Card>
  )
}
