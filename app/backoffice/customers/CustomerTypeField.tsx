/*
 * Lets somebody choose a customer's type and, with the rights for it, add or delete the types
 * themselves. The chosen key belongs to the parent and changes only through `onChange`, while the
 * panel, the typed name and the pending deletion are state in here. Adding and deleting share one
 * task, which locks the fieldset, tells the parent that it should wait, and shows its fault under
 * the list of types.
 */
import { type KeyboardEvent, useState } from 'react'
import {
  type CustomerType,
  DEFAULT_CUSTOMER_TYPE,
  LONGEST_TYPE_NAME,
} from '../../../common/customers/customerTypes'
import { usePermissions } from '../../auth/permissions'
import type { CustomerTypeCatalog } from '../../data/customers/customerTypes'
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'

interface CustomerTypeFieldProps {
  catalog: CustomerTypeCatalog
  value: string | null | undefined
  onChange: (key: string) => void
  fault?: string | false
  label?: string
  /** A type is being added or deleted: the form should wait. */
  onBusyChange?: (isBusy: boolean) => void
  /** For a customer who has his type already, and keeps it when it is deleted. */
  preserveDeletedSelection?: boolean
}

/** The choice of a customer's type; who has the right adds and deletes types on the spot. */
export function CustomerTypeField(props: CustomerTypeFieldProps) {
  const { catalog, onChange, fault, label = 'Customer Type', onBusyChange, preserveDeletedSelection } = props
  // Null, undefined and an empty key all show as the default type; the parent is not told of it.
  const value = props.value || DEFAULT_CUSTOMER_TYPE
  const { hasPermission } = usePermissions()
  const [canAdd, canDelete] = [hasPermission('customers', 'add'), hasPermission('customers', 'delete')]
  const [isManaging, setManaging] = useState(false)
  const [name, setName] = useState('')
  // The type whose deletion awaits a yes. Rows compare their key with it, so the question stands
  // in one row at a time.
  const [doomed, setDoomed] = useState<CustomerType | null>(null)
  const task = useTask()

  // Deleted types leave the choice, except the one this customer has: it stays, marked
  // "(deleted)".
  const options = catalog.types
    .filter(type => !type.deleted || type.key === value)
    .map(type => ({ value: type.key, label: type.deleted ? `${type.name} (deleted)` : type.name }))
  // A key that the catalogue does not list is offered under the key itself; otherwise the field
  // would have a value without an option.
  if (!options.some(option => option.value === value)) options.push({ value, label: value })

  // Both kinds of work go through here. `finally` reports the end after a failure too, so the form
  // is not left waiting, and it passes the failure on to the task.
  const run = (work: () => Promise<void>) =>
    task.run(() => {
      onBusyChange?.(true)
      return work().finally(() => onBusyChange?.(false))
    }, 'Unable to save customer type')

  const add = () =>
    run(async () => {
      // The new type is chosen at once. When the catalogue gives no key back, the present value is
      // kept.
      onChange((await catalog.add(name)) ?? value)
      // Comes after the wait, so that a name which could not be saved still stands in the field
      // for another try.
      setName('')
    })

  const remove = ({ key }: CustomerType) =>
    run(async () => {
      // The catalogue goes first: if it fails, the question stays open and the customer's type is
      // untouched.
      await catalog.remove(key)
      setDoomed(null)
      // Only the deletion of the chosen type changes the choice, back to the default. With
      // `preserveDeletedSelection` the key stays, and the options above keep an entry for it.
      if (key === value && !preserveDeletedSelection) onChange(DEFAULT_CUSTOMER_TYPE)
    })

  function addOnEnter(event: KeyboardEvent) {
    if (event.key !== 'Enter') return
    // It would save the customer.
    event.preventDefault()
    // Enter is already held back by now, so on a blank name it neither adds a type nor submits the
    // form.
    if (name.trim()) void add()
  }

  function askToDelete(type: CustomerType) {
    // The fault of an earlier attempt would otherwise stand beneath the new question.
    task.setFault('')
    setDoomed(type)
  }

  return (
    <fieldset disabled={task.isBusy} className="grid min-w-0 grid-cols-1 gap-2">
      <div className="grid grid-flow-col grid-cols-1 items-end gap-2">
        <Select label={label} options={options} value={value} onChange={onChange} fault={fault} />
        {(canAdd || canDelete) && (
          <Button variant="quiet" aria-expanded={isManaging} onClick={() => setManaging(!isManaging)}>
            Manage types
          </Button>
        )}
      </div>
      {isManaging && (
        <div className="grid grid-cols-1 gap-2.5 rounded-control border border-line p-3 text-sm">
          <p className="text-muted">
            Types are shared across this business.
            {catalog.offline && ' Saved types are available offline. Connect to add or delete types.'}
          </p>
          {canAdd && (
            <div className="grid grid-flow-col grid-cols-1 items-end gap-2">
              <TextField
                label="New type name"
                placeholder="e.g. Loyalty"
                maxLength={LONGEST_TYPE_NAME}
                value={name}
                onChange={setName}
                onKeyDown={addOnEnter}
              />
              <Button variant="quiet" disabled={!name.trim()} onClick={add}>
                Add type
              </Button>
            </div>
          )}
          <ul>
            {catalog.types
              .filter(type => !type.deleted)
              .map(type => (
                <li key={type.key} className="flex min-h-9 flex-wrap items-center justify-end gap-2">
                  {type.key === doomed?.key ? (
                    <>
                      <p className="wrap-anywhere w-full pt-2">
                        Delete “{type.name}” from type choices? Existing customers keep their type and points.
                      </p>
                      <Button autoFocus variant="ghost" onClick={() => setDoomed(null)}>
                        Cancel deletion
                      </Button>
                      <Button variant="danger" onClick={() => remove(type)}>
                        Delete type
                      </Button>
                    </>
                  ) : (
                    <TypeName type={type} onDelete={canDelete ? () => askToDelete(type) : undefined} />
                  )}
                </li>
              ))}
          </ul>
          <Message isFault={!task.isBusy}>{task.isBusy ? 'Saving type…' : task.fault}</Message>
        </div>
      )}
    </fieldset>
  )
}

/**
 * One row of the list. The default type offers no deletion whatever the rights, since an empty
 * value and a deleted choice both fall back to it. Without `onDelete` the other types show their
 * name alone.
 */
function TypeName({ type, onDelete }: { type: CustomerType; onDelete?: () => void }) {
  return (
    <>
      <span className="min-w-0 flex-1 truncate">{type.name}</span>
      {type.key === DEFAULT_CUSTOMER_TYPE ? (
        <span className="px-3 text-muted">Default</span>
      ) : (
        onDelete && (
          <Button variant="ghost" aria-label={`Delete type ${type.name}`} onClick={onDelete}>
            Delete
          </Button>
        )
      )}
    </>
  )
}
