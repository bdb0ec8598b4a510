/*
 * The two fields that say who was paid: an employee or a supplier. Each reads its own live list,
 * finds the form's payee in it, and hands back the picked record with its display name added as
 * name. That name serves as the placeholder when the record itself cannot be found.
 */
import { type ReactNode, useMemo } from 'react'
import { employeeName } from '../../../data/employees/employees'
import { useEmployees } from '../../../data/employees/useEmployees'
import type { Payee } from '../../../data/expenses/expenseWrites'
import { type Identified, isLinked, keyOf, linkTo } from '../../../data/records/links'
import { listRecords } from '../../../data/records/listRecords'
import { useLive } from '../../../storage/live/useLive'
import { Combobox } from '../../../ui/controls/Combobox'
import { EmployeePicker } from '../../staff/EmployeePicker'

interface PayeeFieldProps {
  value: Payee | null
  onChange: (payee: Payee | null) => void
  fault?: ReactNode
}

const UNREAD = 'Failed to load data. Please try again.'

/** None for somebody who was deleted since. The expense keeps him, and the field shows his name as its placeholder. */
function find<One extends Identified>(all: readonly One[] | undefined, payee: Payee | null): One | null {
  // The link is built and compared under the same column name, so the two must change together. A
  // list still unread gives null, like a list without the payee.
  const link = linkTo('payee_id', payee)
  return all?.find(one => isLinked(link, 'payee_id', one)) ?? null
}

/**
 * Clearing the picker passes null on as it is; a picked employee gets the name that employeeName
 * makes of the record.
 */
export function EmployeeField({ value, onChange, fault }: PayeeFieldProps) {
  const { data, error } = useEmployees()
  return (
    <EmployeePicker
      label="Employee *"
      placeholder={value?.name || 'Select Employee'}
      help="Counts as an advance on this month's pay. Book last month's wages under another category."
      fault={error ? UNREAD : fault}
      employees={data ?? []}
      value={find(data, value)}
      onChange={employee => onChange(employee && { ...employee, name: employeeName(employee) })}
    />
  )
}

export function SupplierField({ value, onChange, fault }: PayeeFieldProps) {
  const { data, error } = useLive(['suppliers'], () => listRecords('suppliers'))
  // Kept between renders, so typing in another field does not sort the suppliers again. The map
  // makes a new array, so the sort leaves the live list in its own order.
  const options = useMemo(
    () =>
      (data ?? [])
        .map(supplier => ({ value: keyOf(supplier), label: supplier.supplier_name || 'Unnamed Supplier' }))
        .sort((a, b) => a.label.localeCompare(b.label)),
    [data],
  )
  // Null also while the suppliers are loading; the placeholder shows the saved name meanwhile.
  const chosen = find(data, value)

  // The combobox knows only keys, so the record is looked up again. A cleared field finds none and
  // gives null.
  function choose(key: string | null) {
    const supplier = data?.find(one => keyOf(one) === key)
    onChange(supplier ? { ...supplier, name: supplier.supplier_name ?? '' } : null)
  }
  return (
    <Combobox
      label="Supplier *"
      placeholder={value?.name || 'Select Supplier'}
      emptyText={data ? 'No suppliers found' : 'Loading...'}
      fault={error ? UNREAD : fault}
      options={options}
      value={chosen && keyOf(chosen)}
      onChange={choose}
    />
  )
}
