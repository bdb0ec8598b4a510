/*
 * Edits the report preferences as a controlled form: values come in through `prefs`, and each
 * change goes out as a patch holding just the fields it touches. The part for dividing the profit
 * adds a short-lived draft on top, since the saved values may differ from what was typed. Fields
 * show the draft while it exists and return to the saved values when they are left.
 */
import { useState } from 'react'
import {
  balanceProfitPercents,
  equalProfitPercents,
  profitPercentsSumOk,
  type ReportPreferences,
} from '../../../common/reports/preferences'
import { Choice } from '../../ui/controls/Choice'
import { ToggleRow } from '../../ui/controls/ToggleRow'
import { NumberField } from '../../ui/form/NumberField'
import { TextField } from '../../ui/form/TextField'

interface ReportOptionsProps {
  prefs: ReportPreferences
  onChange: (patch: Partial<ReportPreferences>) => void
}

const PARTS = [
  { value: 2, label: '2' },
  { value: 3, label: '3' },
] as const

export function ReportOptionsFields({ prefs, onChange }: ReportOptionsProps) {
  // Yields the props shared by the switches. Turning on the table view, for instance, sends `{
  // tableView: true }` and nothing else.
  const toggle = (name: 'tableView' | 'profitDivideEnabled' | 'showStockValues') => ({
    as: 'switch' as const,
    checked: prefs[name],
    onChange: (isOn: boolean) => onChange({ [name]: isOn }),
  })
  return (
    <>
      <ToggleRow
        label="Table view"
        help="Show Reports metrics in a clean table instead of cards."
        {...toggle('tableView')}
      />
      <ToggleRow
        label="Divide net profit"
        help="Show a second row under Net Profit with 2 or 3 percentage shares."
        {...toggle('profitDivideEnabled')}
      />
      {prefs.profitDivideEnabled && <Shares prefs={prefs} onChange={onChange} />}
      <ToggleRow
        label="Show inventory summary (products, cost & sale value)"
        help="Show Total Products, Total Cost, and Total Sale on Reports — same summary style as the Products page."
        {...toggle('showStockValues')}
      />
    </>
  )
}

function Shares({ prefs, onChange }: ReportOptionsProps) {
  // What is saved comes back trimmed and balanced. A field keeps what is typed until it is left.
  const [typed, setTyped] = useState<{ labels?: string[]; percents?: (number | null)[] }>({})
  // The defaults apply per list: a draft of labels leaves the percentages coming from `prefs`, and
  // the other way round.
  const { labels = prefs.profitDivideLabels, percents = prefs.profitDividePercents } = typed
  const parts = prefs.profitDivideParts

  function name(place: number, text: string) {
    // `with` returns a copy, so the saved list is not altered. It throws a RangeError for a place
    // beyond the end, so the list needs an entry for each share shown.
    const next = labels.with(place, text)
    setTyped({ labels: next })
    onChange({ profitDivideLabels: next })
  }

  // An emptied field counts as 0 for balancing but stays empty on screen, so a new number can be
  // typed without deleting a zero. If emptying the first of two shares balances to [0, 100], then
  // [0, 100] is sent on and the draft holds [null, 100].
  function weigh(place: number, percent: number | null) {
    const balanced = balanceProfitPercents(parts, percents.with(place, percent ?? 0))
    setTyped({ percents: balanced.map((share, at) => (at === place && percent === null ? null : share)) })
    onChange({ profitDividePercents: balanced })
  }

  // The last share takes up the rest and is therefore read-only: with 3 parts that is place 2,
  // with 2 parts place 1.
  return (
    <div className="grid max-w-md grid-cols-1 gap-2.5">
      <Choice
        label="Split into"
        className="w-32"
        options={PARTS}
        value={parts}
        onChange={count => {
          // A draft made for the old number of parts would cover up the new equal shares, so it
          // goes first.
          setTyped({})
          // The count and its shares travel in one patch, so that no state is sent in which three
          // parts go with shares meant for two. Labels are left as they are.
          onChange({ profitDivideParts: count, profitDividePercents: equalProfitPercents(count) })
        }}
      />
      {['Share 1', 'Share 2', 'Share 3'].slice(0, parts).map((share, place) => (
        <div key={share} className="grid grid-cols-[minmax(0,1fr)_7rem] gap-2">
          <TextField
            hideLabel
            label={`${share} label`}
            placeholder={share}
            maxLength={40}
            value={labels[place] ?? ''}
            onChange={text => name(place, text)}
            onBlur={() => setTyped({})}
          />
          <NumberField
            hideLabel
            label={`${share} percent`}
            end="%"
            readOnly={place === parts - 1}
            value={percents[place] ?? null}
            onChange={percent => weigh(place, percent)}
            onBlur={() => setTyped({})}
          />
        </div>
      ))}
      {!profitPercentsSumOk(parts, percents) && (
        <p role="status" className="text-sm text-warn">
          Percentages should total 100%. The last share is adjusted automatically.
        </p>
      )}
    </div>
  )
}
