/*
 * Lists the suppliers with their balances and leads from there to one supplier's account, to the
 * form and to deletion. One live reading feeds the summary, the directory and the opened supplier,
 * so a change in the stored data reaches all three. The directory stays mounted while an account
 * is open, and the form lies over either of them. Rights are asked here and passed down as
 * handlers that are there or missing.
 */
import { useEffect, useRef, useState } from 'react'
import { formatRupeesCompact, formatWholeRupees, sumOf } from '../../../common/money'
import { usePermissions } from '../../auth/permissions'
import { useBanks } from '../../data/banks/bankChoices'
import { keyOf } from '../../data/records/links'
import { deleteSupplier } from '../../data/suppliers/supplierWrites'
import { useLive } from '../../storage/live/useLive'
import { EarlierRecordsNotice } from '../../sync/status/EarlierRecordsNotice'
import { Icon } from '../../ui/controls/Icon'
import { edit, lock, trash } from '../../ui/controls/icons'
import { Message } from '../../ui/form/Message'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { ListRow } from '../../ui/lists/List'
import { Notice } from '../../ui/lists/ListNotice'
import { Figures } from '../../ui/page/Figures'
import { ManagementActionsMenu } from '../../ui/page/ManagementActionsMenu'
import { PageHeaderActions } from '../../ui/page/PageHeaderActions'
import { SupplierDetailView } from './detail/SupplierDetailView'
import { DIRECTORY_KINDS, isOwed, type ListedSupplier, readDirectory } from './directory/directory'
import { SupplierDirectory } from './directory/SupplierDirectory'
import { SupplierFormDialog } from './form/SupplierFormDialog'

/** Who delivers to this branch, and what it owes each of them. */
export function SuppliersView() {
  const { loading, hasPermission, may, isOwnerOrAdmin } = usePermissions()
  const reading = useLive(DIRECTORY_KINDS, readDirectory)
  const banks = useBanks()
  const deletion = useTask()
  /** The form is open: for this supplier, or for a new one. */
  const [form, setForm] = useState<{ supplier?: ListedSupplier } | null>(null)
  // Only the key is kept, and the supplier is looked up in each new reading. The account therefore
  // shows fresh data after an edit, and the directory comes back if the supplier is no longer in
  // the reading.
  const [openedKey, setOpenedKey] = useState<string | null>(null)
  const opened = reading.data?.find(supplier => keyOf(supplier) === openedKey)
  const openedFrom = useRef<Element | null>(null)
  // Runs after the directory is visible again, since a hidden element can't take the focus. On the
  // first render the ref is still empty and nothing is focused.
  useEffect(() => {
    if (openedKey === null && openedFrom.current instanceof HTMLElement) openedFrom.current.focus()
  }, [openedKey])

  // While the rights are loading nothing is refused, so the refusal doesn't flash up for those who
  // may look. The return has to stay below the hooks, which React needs to run in the same order
  // on each render.
  if (!loading && !hasPermission('suppliers', 'view')) {
    return <Notice icon={lock} title="You don't have permission to view suppliers." />
  }

  // The warnings depend on the supplier: one part for an open balance, one for a shared supplier,
  // both or neither. Nothing is deleted unless the question is confirmed, and a failure appears
  // above the directory through `deletion.fault`.
  async function askAndDelete(supplier: ListedSupplier) {
    const title = `Delete supplier "${supplier.supplier_name}"?`
    const owed = isOwed(supplier) && formatRupeesCompact(supplier.needToPay)
    const text = [
      owed && `${owed} is still owed, and will leave the totals.`,
      supplier.isShared && 'Other branches lose this supplier, too, and what they owe leaves their totals.',
    ]
      .filter(Boolean)
      .join(' ')
    if (!(await confirmDialog({ title, text, confirm: 'Delete', danger: true }))) return
    await deletion.run(() => deleteSupplier(supplier), 'Failed to delete supplier')
  }

  // The general right is not enough for a supplier of another branch; that takes an owner or admin
  // as well.
  const mayChange = (supplier: ListedSupplier, action: 'update' | 'delete') =>
    may('suppliers', action) && (isOwnerOrAdmin || !supplier.isOfOtherBranch)

  // Undefined stands for "may not edit". The row then leaves out the menu entry, and the account
  // view gets no edit handler.
  const editor = (supplier: ListedSupplier) =>
    mayChange(supplier, 'update') ? () => setForm({ supplier }) : undefined

  function renderRow(supplier: ListedSupplier) {
    const openForm = editor(supplier)
    return (
      <ListRow
        title={supplier.supplier_name || 'Unnamed supplier'}
        note={[supplier.contact_person, supplier.phone].filter(Boolean).join(' · ')}
        end={<Balance rupees={supplier.needToPay} />}
        selected={form?.supplier && keyOf(form.supplier) === keyOf(supplier)}
        onClick={() => {
          // Has to be noted before the account opens, because the row is hidden afterwards and
          // loses the focus.
          openedFrom.current = document.activeElement
          setOpenedKey(keyOf(supplier))
        }}
        actions={[
          openForm && { label: 'Edit', icon: <Icon of={edit} />, onSelect: openForm },
          mayChange(supplier, 'delete') && {
            label: 'Delete',
            icon: <Icon of={trash} />,
            danger: true,
            onSelect: () => askAndDelete(supplier),
          },
        ]}
      />
    )
  }

  return (
    <>
      {opened ? (
        <SupplierDetailView supplier={opened} onBack={() => setOpenedKey(null)} onEdit={editor(opened)} />
      ) : (
        <PageHeaderActions>
          <ManagementActionsMenu
            items={[may('suppliers', 'create') && { label: 'Add Supplier', onSelect: () => setForm({}) }]}
          />
        </PageHeaderActions>
      )}
      {/* Only hidden, so that search and order are still there on the way back. */}
      <div hidden={Boolean(opened)} className="grid grid-cols-1 gap-space">
        <EarlierRecordsNotice of="books" />
        <Summary suppliers={reading.data} />
        <Message isFault>{deletion.fault}</Message>
        <SupplierDirectory reading={reading} renderRow={renderRow} />
      </div>
      {form && <SupplierFormDialog supplier={form.supplier} banks={banks} onClose={() => setForm(null)} />}
    </>
  )
}

/**
 * Suppliers with nothing owed are left out before summing: 600 owed to one and 50 paid ahead to
 * another make 600, not 550. Until the suppliers are read both values are undefined rather than 0.
 */
function Summary({ suppliers }: { suppliers: ListedSupplier[] | undefined }) {
  // What was paid ahead to one supplier pays no other.
  const owed = suppliers && formatWholeRupees(sumOf(suppliers.filter(isOwed), supplier => supplier.needToPay))
  return (
    <Figures
      label="Supplier summary"
      figures={[
        { label: 'Total Suppliers', value: suppliers?.length.toLocaleString() },
        { label: 'Total Need to Pay', value: owed, isMain: true },
      ]}
    />
  )
}

/**
 * An open balance is returned as plain text and takes the look of the row. Zero is muted, and a
 * negative balance, which is credit, is shown in the good colour.
 */
function Balance({ rupees }: { rupees: number }) {
  if (rupees > 0) return formatWholeRupees(rupees)
  return (
    <span className={rupees < 0 ? 'text-good' : 'font-normal text-muted'}>{formatWholeRupees(rupees)}</span>
  )
}
