/*
 * Puts a debtor on the bill before a credit sale goes on. A customer comes from the list, from a
 * full phone number or from a new record, an employee from the staff list; confirming looks up or
 * creates that person, changes the bill and only then calls `onChosen`. The on-screen keypad and
 * the phone field feed the same digits, and typing a number drops a customer who was picked from
 * the list. Whatever is lacking is thrown as a `Refusal` inside the task, so the bill stays as it
 * was.
 */
import { useEffect, useState } from 'react'
import { localDigits } from '../../../common/customers/mobile'
import { Refusal } from '../../../common/refusal'
import { getEmployeeDisplayName, isActiveEmployee } from '../../../common/staff/employees'
import { quickCreateCustomer } from '../../data/customers/customerWrites'
import {
  type Customer,
  findLocalCustomersByMobile,
  searchCustomers,
} from '../../data/customers/findCustomers'
import { keyOf } from '../../data/records/links'
import { listRecords } from '../../data/records/listRecords'
import { serverIdOf } from '../../storage/database/records'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { Choice } from '../../ui/controls/Choice'
import { Combobox } from '../../ui/controls/Combobox'
import { Select } from '../../ui/controls/Select'
import { Message } from '../../ui/form/Message'
import { TextField } from '../../ui/form/TextField'
import { useTask } from '../../ui/form/useTask'
import { TillSheet } from '../entry/TillSheet'
import { takeKeypad } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'
import { attachCustomer } from './creditSale'
import { tellNumberIsSaved } from './selectCustomer'

const PHONE_DIGITS = 10
/**
 * Its keys are also the names that `detail` accepts, and they go to `quickCreateCustomer` as they
 * are.
 */
const NO_DETAILS = { customer_name: '', email: '', address: '', city: '' }
const DEBTORS = ['Customer', 'Employee'].map(label => ({ value: label, label }))

interface CreditScreenProps {
  till: Till
  onClose: () => void
  /** Whoever will owe is on the bill now. */
  onChosen: () => void
}

/** Of the payment dialog: who takes the bill on credit, a customer by his number or from the list, or an employee. */
export function CreditScreen({ till, onClose, onChosen }: CreditScreenProps) {
  const [debtor, setDebtor] = useState('Customer')
  const [phone, setPhone] = useState('')
  // Only a pick from the list. It goes before whoever the phone number finds.
  const [listed, setListed] = useState<Customer | null>(null)
  const [isAdding, setAdding] = useState(false)
  const [details, setDetails] = useState(NO_DETAILS)
  // Only the key is kept. The employee is looked up on confirming, so one who has left the list by
  // then is refused.
  const [employeeKey, setEmployeeKey] = useState<string | null>(null)
  const task = useTask()
  const { data: employees = [] } = useLive(['employees'], () => listRecords('employees'))
  // Null means that the number is not complete, an empty list that nobody has it. Only the latter
  // makes the customer unknown and asks for a name.
  const findByPhone = async () => (phone.length === PHONE_DIGITS ? findLocalCustomersByMobile(phone) : null)
  const { data: matches } = useLive(['customers'], findByPhone, phone)
  const isCustomer = debtor === 'Customer'
  const chosen = listed ?? matches?.[0]
  const isUnknown = !listed && matches?.length === 0

  // A refusal or a failed creation skips `onChosen`, so the payment does not go on without a
  // debtor.
  const confirm = () =>
    task.run(async () => {
      if (isCustomer) attachCustomer(till, await findOrCreate())
      else attachEmployee()
      onChosen()
    }, 'Failed to create customer')

  // With "123" typed and nobody picked, it refuses. With ten digits that nobody has, it needs a
  // name and then creates the customer. In the form for a new customer nothing is looked up here,
  // and the phone may be short or empty.
  async function findOrCreate(): Promise<Customer> {
    // Asked anew: Enter may follow the last digit sooner than its answer.
    const known = !isAdding && (listed ?? (await findByPhone())?.[0])
    if (known) return known
    if (!isAdding && phone.length < PHONE_DIGITS)
      throw new Refusal('Please select a Customer or Employee for credit sale')
    if (!details.customer_name.trim())
      throw new Refusal(isAdding ? 'Customer name is required' : 'Please enter customer name')
    const { customer, already } = await quickCreateCustomer({ ...details, phone }, till.scope)
    // The number belonged to somebody already: the cashier is told, and the customer that came
    // back goes on the bill all the same.
    if (already) tellNumberIsSaved()
    return customer
  }

  function attachEmployee() {
    const employee = employees.find(one => keyOf(one) === employeeKey)
    if (!employee) throw new Refusal('Please select an employee')
    // An employee without an id from the server is known by the local one.
    const employee_id = serverIdOf(employee) || employee.local_id
    // Replaces the whole customer, so that nothing of one chosen earlier stays beside the
    // employee.
    changeBill(till, bill => ({
      ...bill,
      customer: { employee_id, customer_name: getEmployeeDisplayName(employee) },
    }))
  }

  // All changes of the number pass through here, from the field and from the keypad. `change` gets
  // the latest digits, not those last drawn, so two quick keys both count. The cut to ten comes
  // last, after the text has been reduced by `localDigits`.
  function typePhone(change: (digits: string) => string) {
    setListed(null)
    setPhone(digits => localDigits(change(digits)).slice(0, PHONE_DIGITS))
  }

  // Anew with each drawing, so that its Enter confirms what is shown.
  useEffect(() =>
    takeKeypad(till, {
      type: key => typePhone(digits => digits + key),
      backspace: () => typePhone(digits => digits.slice(0, -1)),
      clear: () => typePhone(() => ''),
      submit: confirm,
    }),
  )

  // Both forms use the same details: a name typed after "Customer not found" is still there when
  // the full form is opened.
  const detail = (name: keyof typeof details) => ({
    enterKeyHint: 'done' as const,
    value: details[name],
    onChange: (text: string) => setDetails({ ...details, [name]: text }),
  })
  // Shared by both forms too, so the number need not be typed again for a new customer.
  const phoneField = {
    type: 'tel',
    enterKeyHint: 'done' as const,
    value: phone,
    onChange: (text: string) => typePhone(() => text),
  }
  // False when a known customer or none is chosen; the button then says "Confirm". It also depends
  // on `isCustomer`, since `isAdding` stays set when the type is switched to Employee.
  const creating = isAdding ? 'Create & Complete Sale' : isUnknown && 'Add & Select'
  return (
    <TillSheet
      till={till}
      title="Select Customer or Employee for Credit Sale"
      values={[phone, details]}
      onClose={() => task.isBusy || onClose()}
      onSubmit={confirm}
      footer={
        <>
          <Button
            variant="quiet"
            size="lg"
            disabled={task.isBusy}
            onClick={isAdding ? () => setAdding(false) : onClose}
          >
            {isAdding ? 'Back' : 'Cancel'}
          </Button>
          <Button type="submit" size="lg" busy={task.isBusy}>
            {isCustomer && creating ? (task.isBusy ? 'Creating...' : creating) : 'Confirm'}
          </Button>
        </>
      }
    >
      <Message isFault>{task.fault}</Message>
      <Choice label="Select Type:" options={DEBTORS} value={debtor} onChange={setDebtor} />
      {!isCustomer && (
        <Select
          label="Select Employee:"
          placeholder="-- Select Employee --"
          options={employees
            .filter(isActiveEmployee)
            .map(one => ({ value: keyOf(one), label: getEmployeeDisplayName(one) }))}
          value={employeeKey}
          onChange={setEmployeeKey}
        />
      )}
      {isCustomer && isAdding && (
        <fieldset className="grid min-w-0 grid-cols-2 gap-3">
          <legend className="pb-2 font-semibold">Add New Customer:</legend>
          <TextField autoFocus label="Customer Name *" className="col-span-2" {...detail('customer_name')} />
          <TextField label="Phone (Optional)" {...phoneField} />
          <TextField label="Email (Optional)" inputMode="email" {...detail('email')} />
          <TextField label="Address (Optional)" {...detail('address')} />
          <TextField label="City (Optional)" {...detail('city')} />
        </fieldset>
      )}
      {isCustomer && !isAdding && (
        <>
          <TextField
            autoFocus
            label="Enter 10-digit phone:"
            inputMode="none"
            help={chosen && `Selected: ${chosen.customer_name || 'Customer'}`}
            {...phoneField}
          />
          {isUnknown ? (
            <TextField
              autoFocus
              label="Customer not found. Enter name:"
              placeholder="Customer name"
              {...detail('customer_name')}
            />
          ) : (
            <CustomerList chosen={listed} onChoose={setListed} />
          )}
          <Button variant="ghost" size="lg" onClick={() => setAdding(true)}>
            Add New Customer
          </Button>
        </>
      )}
    </TillSheet>
  )
}

/**
 * Keeps the search text to itself, so typing in the list neither touches the phone number nor
 * draws the whole sheet anew. The choice belongs to the sheet, which takes it back as soon as a
 * number is typed.
 */
function CustomerList({
  chosen,
  onChoose,
}: {
  chosen: Customer | null
  onChoose: (one: Customer | null) => void
}) {
  const [typed, setTyped] = useState('')
  const { data: found = [] } = useLive(['customers'], () => searchCustomers(typed), typed)
  // A later search may no longer find the chosen customer. He is put in front then, or the box
  // would have no option for its value: with Ann chosen and "Bo" typed, the list is Ann and then
  // whoever matches "Bo".
  const customers = chosen && !found.some(one => keyOf(one) === keyOf(chosen)) ? [chosen, ...found] : found
  return (
    <Combobox
      label="Or pick from list:"
      placeholder="-- Select Customer --"
      options={customers.map(one => ({
        value: keyOf(one),
        label: one.customer_name,
        note: one.phone ?? undefined,
      }))}
      value={chosen && keyOf(chosen)}
      onSearch={setTyped}
      onChange={key => onChoose(customers.find(one => keyOf(one) === key) ?? null)}
    />
  )
}
