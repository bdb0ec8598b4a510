/*
 * Lists the piece-work rates and lets the user add, edit and delete them. The rows come from a
 * live read of `employee_earnings_items`, and the dialog does not patch them itself after a write.
 * One state decides about the form on top: null keeps it closed, `{}` opens it for a new item, and
 * `{ item }` opens it for that one. Deleting runs as a task of its own, apart from the form's
 * saving.
 */
import { useState } from 'react'
import { formatPay } from '../../../common/payroll/display'
import {
  createEarningsItem,
  deleteEarningsItem,
  type EarningItem,
  getLocalEarningsItems,
  updateEarningsItem,
} from '../../data/employees/earningItems'
import { keyOf } from '../../data/records/links'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { IconButton } from '../../ui/controls/IconButton'
import { box, edit, trash } from '../../ui/controls/icons'
import { FormDialog } from '../../ui/form/FormDialog'
import { Message } from '../../ui/form/Message'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'
import { useForm } from '../../ui/form/useForm'
import { useTask } from '../../ui/form/useTask'
import { confirmDialog } from '../../ui/layers/confirmDialog'
import { Dialog } from '../../ui/layers/Dialog'
import { List } from '../../ui/lists/List'

/** The piece work of the branch with its rates. */
export function EarningItemsDialog({ onClose }: { onClose: () => void }) {
  const { data = [], forms } = useLive(['employee_earnings_items'], getLocalEarningsItems)
  /** The form is open: for this item, or for a new one. */
  const [form, setForm] = useState<{ item?: EarningItem } | null>(null)
  const deletion = useTask()

  // Nothing is deleted unless the question is confirmed. The delete runs inside the task, because
  // `deletion.fault` is what the dialog shows above the list.
  async function askAndDelete(item: EarningItem) {
    const question = {
      title: 'Delete this earning item?',
      text: item.product_name,
      confirm: 'Delete',
      danger: true,
    }
    if (await confirmDialog(question)) await deletion.run(() => deleteEarningsItem(item))
  }

  // An item without a name reads `Untitled`, in the names of its buttons too, and a rate that is
  // no number reads as 0.
  const renderItem = (item: EarningItem) => {
    const name = item.product_name || 'Untitled'
    return (
      <div className="ui-row gap-2 px-0">
        <span className="ui-row__title min-w-0 flex-1">{name}</span>
        <span className="whitespace-nowrap tabular-nums">{formatPay(Number(item.rate) || 0)}</span>
        <IconButton name={`Edit ${name}`} icon={edit} onClick={() => setForm({ item })} />
        <IconButton name={`Delete ${name}`} icon={trash} onClick={() => askAndDelete(item)} />
      </div>
    )
  }

  const footer = (
    <>
      <Button variant="ghost" onClick={onClose}>
        Close
      </Button>
      <Button autoFocus onClick={() => setForm({})}>
        + Add item
      </Button>
    </>
  )
  return (
    <Dialog title="Earning items" footer={footer} onClose={onClose}>
      <p className="-mt-2.5 text-sm text-muted">Product rates for attendance pay</p>
      <Message isFault>{deletion.fault}</Message>
      <List
        {...forms}
        items={data}
        getKey={keyOf}
        renderItem={renderItem}
        empty={{ icon: box, title: 'No earning items yet' }}
      />
      {form && <EarningItemForm item={form.item} onClose={() => setForm(null)} />}
    </Dialog>
  )
}

/**
 * Mounted anew each time it opens, so `initial` is taken from the item at hand.
 */
function EarningItemForm({ item, onClose }: { item?: EarningItem; onClose: () => void }) {
  // A new item starts with a null rate and not with 0: null is what the check refuses, while 0
  // passes as a rate.
  const form = useForm({
    initial: { product_name: item?.product_name ?? '', rate: item ? Number(item.rate) : null },
    // An entry of `false` stands for a field in order. A name of blanks alone is refused.
    check: ({ product_name, rate }) => ({
      product_name: !product_name.trim() && 'Enter the product name.',
      rate: rate === null && 'Enter the rate.',
    }),
    // An edit passes on `changes`, a new item all of its `values`.
    save: (values, changes) => (item ? updateEarningsItem(item, changes) : createEarningsItem(values)),
    failure: 'Save failed',
  })
  return (
    <FormDialog title={item ? 'Edit item' : 'Add item'} size="sm" form={form} onClose={onClose}>
      <TextField label="Product name" {...form.field('product_name')} />
      <NumberField label="Rate (Rs.)" {...form.field('rate')} />
    </FormDialog>
  )
}
