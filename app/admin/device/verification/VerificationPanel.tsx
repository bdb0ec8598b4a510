/*
 * Presents the result of a database verification as a card, with the verdict in its header, the
 * counts on one side and the sync state and findings on the other. It does no checking of its own
 * and renders just what the result holds.
 */
import { Card } from '../../../ui/controls/Card'
import { State } from '../../../ui/controls/State'
import { Facts } from '../../../ui/lists/Facts'
import { formatViewerValue } from '../browse/viewerCells'
import type { OfflineDbVerification } from './verification'

/**
 * The second word of each pair is a field of `stats`, and `as const` keeps it exact enough for the
 * type check to catch a misspelt one.
 */
const COUNTS = [
  ['Total Tables:', 'totalTables'],
  ['Products:', 'products'],
  ['Categories:', 'categories'],
  ['Suppliers:', 'suppliers'],
  ['Sales:', 'sales'],
  ['Inventory:', 'inventory'],
  ['Stock Movements:', 'stock_movements'],
  ['Pending Changes:', 'outboxPending'],
] as const

/**
 * Undefined counts as bad, so a network state that was never recorded reads `Offline`.
 */
const verdict = (isGood: boolean | undefined, good: string, bad: string) => (
  <State tone={isGood ? 'good' : 'bad'}>{isGood ? good : bad}</State>
)

export function VerificationPanel({ result }: { result: OfflineDbVerification }) {
  // A count that could not be taken is absent from `stats` and appears as 0. The warnings are what
  // tells it from a real 0.
  const { success, stats, warnings, errors } = result
  // `syncStatus` is absent when nobody is signed in. The whole block then stays away, the network
  // line included.
  const { syncStatus, networkStatus } = result.details
  return (
    <Card title="Verification Results" headerExtra={verdict(success, 'OK', 'Issues Found')}>
      <div className="grid gap-x-12 gap-y-4 sm:grid-cols-2">
        <Facts facts={COUNTS.map(([label, field]) => [label, (stats[field] ?? 0).toLocaleString()])} />
        <div className="grid content-start gap-4">
          {syncStatus && (
            <Facts
              facts={[
                ['Initial Sync:', verdict(syncStatus.initialDone, 'Done', 'Not Done')],
                [
                  'Last Sync:',
                  syncStatus.lastSync ? formatViewerValue(syncStatus.lastSync, 'synced_at') : 'Never',
                ],
                ['Network:', verdict(networkStatus?.online, 'Online', 'Offline')],
              ]}
            />
          )}
          <Findings title="Warnings:" texts={warnings} />
          <Findings title="Errors:" texts={errors} />
        </div>
      </div>
      <p className="mt-4 text-xs text-muted">Check browser console for detailed verification report</p>
    </Card>
  )
}

function Findings({ title, texts }: { title: string; texts: string[] }) {
  // An empty list gets no heading. Below, each text serves as its own key, so the texts should
  // differ from one another.
  if (texts.length === 0) return null
  return (
    <div className="text-sm">
      <h3 className="font-semibold">{title}</h3>
      <ul className="list-disc pl-5">
        {texts.map(text => (
          <li key={text}>{text}</li>
        ))}
      </ul>
    </div>
  )
}
