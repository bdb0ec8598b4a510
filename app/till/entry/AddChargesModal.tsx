/*
 * Collects one charge and the tax of the bill in a sheet and writes both only on Apply; until then
 * they are local state, and Cancel drops them. Charge names used before are offered as chips, the
 * recent ones at once and the loaded ones as soon as something is typed. Choosing a name, by tap
 * or Enter, moves the focus on to the amount.
 */
import { useEffect, useRef, useState } from 'react'
import { TOO_LARGE_RUPEES, toCents, toRupees } from '../../../common/money'
import { Button } from '../../ui/controls/Button'
import { Chip } from '../../ui/controls/Chip'
import { TextField } from '../../ui/form/TextField'
import { showTillFault } from '../screen/feedback'
import type { LayerData } from '../screen/layerNames'
import { closeLayer } from '../screen/openLayers'
import { changeBill, type Till } from '../screen/tillStore'
import { addCharge, loadChargeNames, readRecentChargeNames } from './charges'
import { FigureField } from './FigureField'
import { TillSheet } from './TillSheet'

const MOST_SUGGESTED = 8

/** Adds charges such as delivery, and sets the tax of the bill. */
export function AddChargesModal({ till, data }: { till: Till; data: LayerData['charges'] }) {
  const [name, setName] = useState('')
  const [amount, setAmount] = useState<number | null>(null)
  // Read once when the sheet opens. A tax of 0 becomes null, so the field starts empty and shows
  // its placeholder.
  const [tax, setTax] = useState(() => toRupees(till.getState().bill.taxCents) || null)
  const [knownNames, setKnownNames] = useState<string[]>([])
  const amountField = useRef<HTMLInputElement>(null)
  const close = () => closeLayer(till, 'charges')

  useEffect(() => {
    void loadChargeNames(till).then(setKnownNames)
  }, [till])

  const typed = name.trim().toLowerCase()
  const isTyped = (known: string) => known.toLowerCase() === typed
  const recent = readRecentChargeNames()
  // Recent names come first, and the set drops exact repeats; spellings that differ in case both
  // stay. Sorting before cutting keeps an exact match from falling off the end: for "tax", the
  // names "Tax refund" and "Tax" come out as "Tax", "Tax refund". The sort is stable, so the
  // others keep their order.
  const suggestions = typed
    ? [...new Set([...recent, ...knownNames])]
        .filter(known => known.toLowerCase().includes(typed))
        // Enter takes the first one.
        .sort((a, b) => Number(isTyped(b)) - Number(isTyped(a)))
        .slice(0, MOST_SUGGESTED)
    : recent
  const isComplete = typed !== '' && amount !== null

  function takeName(chosen: string) {
    setName(chosen)
    amountField.current?.focus()
  }

  function apply() {
    // Checked before the charge is added. Otherwise a refused tax would leave the charge on the
    // bill, and the next Apply would add it again.
    if ((tax ?? 0) >= TOO_LARGE_RUPEES) return showTillFault('Please enter a valid tax')
    // An amount alone is refused: closing would lose it without a word.
    if (amount !== null && !addCharge(till, name, amount)) return
    // Replaces the tax instead of adding to it, so applying 150 twice still leaves 15000 cents. An
    // emptied field sets it to 0.
    changeBill(till, bill => ({ ...bill, taxCents: toCents(tax ?? 0) }))
    close()
  }

  return (
    <TillSheet
      till={till}
      title="Tax & Charges"
      values={[name, amount, tax]}
      onClose={close}
      onSubmit={apply}
      footer={
        <>
          <Button variant="quiet" size="lg" onClick={close}>
            Cancel
          </Button>
          <Button type="submit" size="lg">
            {isComplete ? 'Add Charge & Apply' : 'Apply'}
          </Button>
        </>
      }
    >
      <TextField
        label="Charge Name"
        autoFocus={data.field === 'name'}
        placeholder="e.g., Delivery Fee, Service Charge..."
        enterKeyHint="done"
        value={name}
        onChange={setName}
        onKeyDown={event => {
          if (event.key !== 'Enter') return
          // Keeps Enter from submitting the sheet before there is an amount. With "del" typed and
          // "Delivery Fee" as the first chip, the name becomes "Delivery Fee"; a name that matches
          // nothing is kept as typed, and an empty one only moves the focus.
          event.preventDefault()
          // The first one is marked while something is typed.
          takeName((typed && suggestions[0]) || name)
        }}
      />
      {suggestions.length > 0 && (
        <fieldset className="flex flex-wrap gap-2">
          <legend className="sr-only">{typed ? 'Charges used before' : 'Recently used charge names'}</legend>
          {suggestions.map((suggestion, position) => (
            <Chip
              key={suggestion}
              isShortcut
              on={typed !== '' && position === 0}
              onClick={() => takeName(suggestion)}
            >
              <span className="max-w-64 truncate">{suggestion}</span>
            </Chip>
          ))}
        </fieldset>
      )}
      <FigureField
        ref={amountField}
        label="Amount (Rs.)"
        placeholder="0.00"
        value={amount}
        onChange={setAmount}
      />
      <FigureField
        autoFocus={data.field === 'tax'}
        label="Tax (Rs.)"
        placeholder="0.00"
        help="Add charges and tax. All changes will be applied to the bill."
        value={tax}
        onChange={setTax}
      />
    </TillSheet>
  )
}
