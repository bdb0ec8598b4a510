/*
 * Lets the user pick a business, then wipe either one of its branches or the whole of it.
 * TenantWipe shows the list, BusinessPane the chosen business, and WipeBlock counts and deletes.
 * After a deletion the lists are reloaded first and the selection is cleared last. The two scopes
 * report differently: a branch's result stays in the pane until it is dismissed or another branch
 * is chosen, while a business's result goes into a toast because its pane closes.
 */
import { useState } from 'react'
import type { HardDeleteResult, TenantBusiness } from '../../../common/console/tenants'
import { counted } from '../../../common/text/counted'
import { showToast } from '../../foundation/events'
import { Button } from '../../ui/controls/Button'
import { State } from '../../ui/controls/State'
import { Message } from '../../ui/form/Message'
import { List, ListRow } from '../../ui/lists/List'
import { dotted, formatWholeNumber } from '../console/format'
import { InSight } from '../imports/parts'
import { RowCountTable } from './RowCountTable'
import { branchesOf, type TenantSelection } from './selection'
import { WipeBlock } from './WipeBlock'

interface Props {
  selection: TenantSelection
  isLoading: boolean
  /**
   * Awaited after a deletion, so it must settle only when the reload has ended.
   */
  reloadLists: () => Promise<void>
  onClose: () => void
  onClearBranch: () => void
}

/**
 * For display only. The wipe targets take the real name, and an empty one keeps the delete button
 * of WipeBlock disabled.
 */
const UNNAMED = '(unnamed)'
const deletedRows = (result: HardDeleteResult) => `Deleted ${formatWholeNumber(result.total_deleted)} rows.`

export function TenantWipe(props: Props) {
  const { businesses, selectedBusiness, onSelectBusiness } = props.selection
  // Kept above the keyed pane and blocks, so the switch holds its position when another business
  // or branch is chosen.
  const [showsZeros, setShowsZeros] = useState(false)
  return (
    <div className="grid grid-cols-1 items-start gap-4 wide:grid-cols-[minmax(0,18rem)_minmax(0,1fr)]">
      <section
        aria-label="Businesses"
        className="max-h-72 overflow-auto rounded-card bg-surface wide:max-h-[70dvh]"
      >
        <List
          items={businesses}
          status={props.isLoading ? 'loading' : 'ready'}
          loadingText="Loading…"
          empty={{ title: 'No businesses found.' }}
          getKey={business => business.id}
          renderItem={business => (
            <ListRow
              title={business.business_name || UNNAMED}
              note={`#${business.id} · ${counted(business.branch_count ?? 0, 'branch', 'branches')}`}
              selected={business.id === selectedBusiness?.id}
              onClick={() => onSelectBusiness(business)}
            />
          )}
        />
      </section>
      {selectedBusiness ? (
        <BusinessPane
          key={selectedBusiness.id}
          {...props}
          business={selectedBusiness}
          zeros={{ showsZeros, setShowsZeros }}
        />
      ) : (
        <p className="ui-card text-muted">Select a business to view details and its branches.</p>
      )}
    </div>
  )
}

/**
 * Takes the type of `zeros` from WipeBlock's own props, so the two cannot drift apart.
 */
type PaneProps = Props & { business: TenantBusiness; zeros: Parameters<typeof WipeBlock>[0]['zeros'] }

/**
 * Mounted anew for each business through its key, which discards an earlier result. The WipeBlock
 * for a branch is keyed by branch and the one for the business has no key, so React also replaces
 * the block between targets, and a name typed for one is not carried to the next.
 */
function BusinessPane({ selection, business, zeros, reloadLists, onClose, onClearBranch }: PaneProps) {
  // Set by a branch deletion only. While it is present, the business block gets `isHeld` and
  // offers no deletion, so that the user reads the result before a larger wipe is within reach.
  const [result, setResult] = useState<HardDeleteResult | null>(null)
  const { selectedBranch: branch, onSelectBranch } = selection
  const branches = branchesOf(selection)

  // Both targets get trimmed names, because WipeBlock compares them with trimmed input: a branch
  // stored as ` Main ` could otherwise never be matched. The deleted counts leave out zeros and
  // run from high to low, so `{ a: 2, b: 0, c: 9 }` shows c with 9, then a with 2.
  return (
    <div className="ui-card grid grid-cols-1 gap-4">
      <Heading
        badge="Business"
        name={business.business_name}
        note={dotted(`id ${business.id}`, business.email)}
        leave="Close"
        onLeave={onClose}
      />
      <div>
        <h4 className="mb-1 text-sm text-muted">
          Branches ({branches.length}) — select one to wipe branch data
        </h4>
        {branches.length === 0 && <p>No branches found for this business.</p>}
        <div className="ui-list -mx-4">
          {branches.map(one => (
            <ListRow
              key={one.id}
              title={one.branch_name || UNNAMED}
              note={dotted(`#${one.id}`, one.is_main && 'main')}
              endNote={one.id === branch?.id ? 'Selected' : 'Select →'}
              selected={one.id === branch?.id}
              onClick={() => {
                // The old result belongs to another branch and must not stand beside the new
                // target.
                setResult(null)
                onSelectBranch(one)
              }}
            />
          ))}
        </div>
      </div>
      {result && (
        <div className="grid grid-cols-1 gap-3">
          <InSight>
            <Message>{deletedRows(result)}</Message>
          </InSight>
          <RowCountTable
            title="Deleted"
            counts={Object.entries(result.deleted ?? {})
              .filter(([, count]) => count > 0)
              .sort((a, b) => b[1] - a[1])}
          />
          <Button variant="quiet" className="justify-self-start" onClick={() => setResult(null)}>
            Done
          </Button>
        </div>
      )}
      {branch ? (
        <WipeBlock
          key={branch.id}
          target={{ scope: 'branch', id: branch.id, name: branch.branch_name.trim() }}
          zeros={zeros}
          onDeleted={async deleted => {
            // Stored before the reload, so the result appears without waiting for the lists.
            setResult(deleted)
            await reloadLists()
            // Comes last: it unmounts the block whose deletion is still awaiting this callback.
            // The business block then takes its place, held back by the result.
            onClearBranch()
          }}
        >
          <Heading
            badge="Branch wipe"
            name={branch.branch_name}
            note={`branch id ${branch.id} · business #${branch.business_id}`}
            leave="Clear branch"
            onLeave={onClearBranch}
          />
        </WipeBlock>
      ) : (
        <WipeBlock
          target={{ scope: 'business', id: business.id, name: business.business_name.trim() }}
          zeros={zeros}
          isHeld={result !== null}
          onDeleted={async deleted => {
            // The pane goes with its business.
            showToast(deletedRows(deleted), { type: 'success' })
            // The business stays selected until the lists are fresh; closing then removes this
            // pane along with its block.
            await reloadLists()
            onClose()
          }}
        >
          <div>
            <h3 className="font-semibold">Or wipe entire business</h3>
            <p className="text-sm text-muted">Deletes all branches and all related rows listed above.</p>
          </div>
        </WipeBlock>
      )}
    </div>
  )
}

/**
 * Serves the business and the branch wipe alike; `leave` is the label of the button that calls
 * `onLeave`.
 */
function Heading(props: { badge: string; name: string; note: string; leave: string; onLeave: () => void }) {
  return (
    <div className="flex items-start justify-between gap-3">
      <div className="min-w-0 [overflow-wrap:anywhere]">
        <State>{props.badge}</State>
        <h3 className="mt-1 font-semibold">{props.name || UNNAMED}</h3>
        <p className="text-sm text-muted">{props.note}</p>
      </div>
      <Button variant="quiet" className="shrink-0" onClick={props.onLeave}>
        {props.leave}
      </Button>
    </div>
  )
}
