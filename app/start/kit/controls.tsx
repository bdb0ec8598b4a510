/*
 * Shows the buttons, fields and toggles of the kit in their various states, with invented data.
 * Each group is a component that keeps its values in local state, so the controls can be tried
 * without storing anything. Several controls in a group share one value on purpose of display:
 * changing one shows how the others follow. Constant values stand where a sample has to stay in
 * one particular state.
 */
import { useState } from 'react'
import { Button } from '../../ui/controls/Button'
import { Card } from '../../ui/controls/Card'
import { Choice } from '../../ui/controls/Choice'
import { Combobox } from '../../ui/controls/Combobox'
import { IconButton } from '../../ui/controls/IconButton'
import { close, edit, search, trash } from '../../ui/controls/icons'
import { Kbd } from '../../ui/controls/Kbd'
import { Select } from '../../ui/controls/Select'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { NumberField } from '../../ui/form/NumberField'
import { PasswordField } from '../../ui/form/PasswordField'
import { TextArea } from '../../ui/form/TextArea'
import { TextField } from '../../ui/form/TextField'

/**
 * The constant assertion keeps the literal names, where a plain array would widen to strings. Each
 * name serves as variant, caption and React key, so it may appear only once.
 */
const VARIANTS = ['primary', 'quiet', 'ghost', 'danger', 'accent-soft', 'info', 'success'] as const
/**
 * The value is the label in lower case: Wholesale becomes wholesale. The initial choice in
 * FieldSamples has to be written the same way to match an option.
 */
const TYPES = ['Regular', 'Wholesale', 'Staff'].map(label => ({ value: label.toLowerCase(), label }))
/**
 * The value is the position in the list, so inserting a city shifts the ones after it. Kandy
 * stands at index 3 and gets the note of 6 customers.
 */
const CITIES = ['Colombo', 'Galle', 'Jaffna', 'Kandy', 'Kurunegala', 'Matara', 'Negombo'].map(
  (label, index) => ({
    value: index,
    label,
    note: `${index + 3} customers`,
  }),
)

/**
 * The first row goes through the variants, the second through the sizes, and the third through the
 * busy and disabled states and the buttons that have only an icon. Those carry a name, as they
 * have no caption to be read out.
 */
export function ButtonSamples() {
  return (
    <Card title="Buttons">
      <div className="grid gap-3">
        <div className="flex flex-wrap items-center gap-2">
          {VARIANTS.map(variant => (
            <Button key={variant} variant={variant}>
              {variant}
            </Button>
          ))}
        </div>
        <div className="flex flex-wrap items-center gap-2">
          <Button variant="quiet" size="sm">
            Retry
          </Button>
          <Button variant="quiet">Export</Button>
          <Button size="lg">Sign in</Button>
          <Button variant="quiet" size="xl">
            Hold bill <Kbd>F3</Kbd>
          </Button>
        </div>
        <div className="flex flex-wrap items-center gap-2">
          <Button busy>Saving</Button>
          <Button disabled>Save customer</Button>
          <Button variant="quiet" disabled>
            Export
          </Button>
          <IconButton name="Edit" icon={edit} />
          <IconButton name="Delete" icon={trash} variant="danger" />
          <IconButton name="Close" icon={close} variant="quiet" />
          <IconButton name="Search" icon={search} busy />
        </div>
      </div>
    </Card>
  )
}

/**
 * The name, the password and the notes show the same text, and both type selects the same choice,
 * so the disabled select follows the enabled one. The mobile number is a constant of nine digits,
 * to go with its fault message.
 */
export function FieldSamples() {
  const [text, setText] = useState('Nimali Perera')
  const [amount, setAmount] = useState<number | null>(10000)
  // A fraction, so that the quantity field is seen with decimals beside its unit.
  const [count, setCount] = useState<number | null>(1.25)
  const [type, setType] = useState('regular')
  // Matches Kandy in the list above. The type admits null for a field in which nothing is chosen.
  const [city, setCity] = useState<number | null>(3)
  return (
    <Card title="Fields">
      <div className="grid gap-3.5 sm:grid-cols-2">
        <TextField label="Name" value={text} onChange={setText} />
        <TextField
          label="Mobile"
          value="077 123 456"
          onChange={setText}
          fault="A mobile number has ten digits."
        />
        <TextField
          label="Search"
          hideLabel
          icon={search}
          value=""
          onChange={setText}
          placeholder="Name, phone or code"
        />
        <PasswordField label="Password" hideLabel value={text} onChange={setText} />
        <NumberField
          label="Credit limit"
          value={amount}
          onChange={setAmount}
          help="Bills above it ask first."
        />
        <NumberField label="Quantity" kind="quantity" value={count} onChange={setCount} end="kg" />
        <Select label="Type" options={TYPES} value={type} onChange={setType} />
        <Combobox label="City" options={CITIES} value={city} onChange={setCity} placeholder="Any city" />
        <TextField label="Closed" value="24 Peradeniya Road" onChange={setText} disabled />
        <Select label="Closed choice" options={TYPES} value={type} onChange={setType} disabled />
        <TextArea className="sm:col-span-2" label="Notes" value={text} onChange={setText} rows={2} />
      </div>
    </Card>
  )
}

/**
 * Both columns of rows and both forms of the period choice are tied to the same state, so the
 * checkbox and switch looks can be compared at equal values.
 */
export function ToggleSamples() {
  // The second row of each column shows the opposite. With this true, that row is off; turning it
  // on passes true, which is stored as false, and the first row goes off.
  const [on, setOn] = useState(true)
  const [period, setPeriod] = useState('week')
  // Lower case again, so that the initial week finds the option labelled Week.
  const periods = ['Today', 'Week', 'Month'].map(label => ({ value: label.toLowerCase(), label }))
  return (
    <Card title="Choices">
      <div className="grid gap-x-6 gap-y-3 sm:grid-cols-2">
        <div>
          <ToggleRow label="Print the bill" help="A copy is kept either way." checked={on} onChange={setOn} />
          <ToggleRow label="Ask for the phone number" checked={!on} onChange={next => setOn(!next)} />
          <ToggleRow label="Fixed by the owner" checked disabled onChange={setOn} />
        </div>
        <div>
          <ToggleRow as="switch" label="Sound" help="After each scan." checked={on} onChange={setOn} />
          <ToggleRow as="switch" label="Second screen" checked={!on} onChange={next => setOn(!next)} />
          <ToggleRow as="switch" label="Fixed by the owner" checked disabled onChange={setOn} />
        </div>
        <Choice label="Period" options={periods} value={period} onChange={setPeriod} />
        <Choice label="Paper" as="list" options={periods} value={period} onChange={setPeriod} />
      </div>
    </Card>
  )
}
