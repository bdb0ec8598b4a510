/*
 * Lets the user arrange the till's keypad and set the height of the payment keys. The layout on
 * screen is the edited one or, before an edit, the saved or default one; `KeyGrid` and the column
 * and row buttons replace it as a whole through `setEdited`. It reaches storage only with Save
 * Layout, whereas the key height is written as soon as the slider moves.
 */
import { useState } from 'react'
import { getAllLocalCustomButtons } from '../../data/customButtons'
import { logCaughtError } from '../../foundation/errors/logCaughtError'
import { showToast } from '../../foundation/events'
import { useLive } from '../../storage/live/useLive'
import { readSavedColumns, readSavedLayout, saveLayout } from '../../till/keypad/keypadLayout'
import { PAYMENT_KEY_HEIGHT, paymentKeyHeight } from '../../till/payment/keyHeight'
import { Button } from '../../ui/controls/Button'
import { Slider } from '../../ui/controls/Slider'
import { useUnsavedWork } from '../../ui/layers/unsavedWork'
import {
  type Arrangement,
  getDefaultKeyboardLayout,
  keysOnly,
  shownRows,
  withFewerColumns,
} from './arrangement'
import { KeyGrid } from './KeyGrid'

/** Which keys the till's keypad has on this device, and where. */
export function KeyboardSettingsContent() {
  const { data: buttons = [], forms } = useLive(['pos_v3_custom_buttons'], getAllLocalCustomButtons)
  // Null means that nothing is unsaved. The first edit stores the complete arrangement, rows and
  // columns together, since the two have to fit each other.
  const [edited, setEdited] = useState<Arrangement | null>(null)
  const height = paymentKeyHeight.use()
  // Stands before the early return because hooks must run in the same order at each render.
  useUnsavedWork(edited)
  // Not before the person's own keys are known: the default layout holds them.
  if (forms.status === 'loading') return <p className="text-muted">Loading…</p>
  // Without an edit, the rows come from storage, or from the default layout if none are saved.
  const layout = edited ?? {
    rows: readSavedLayout() ?? getDefaultKeyboardLayout(buttons),
    columns: readSavedColumns(),
  }
  const { columns } = layout

  // The default rows count as an edit and still need saving, but the key height is stored at once.
  // Columns follow the longest row, so no key starts out of sight: rows of 4 and 10 keys give 10
  // columns.
  function reset() {
    const rows = getDefaultKeyboardLayout(buttons)
    setEdited({ rows, columns: Math.max(...rows.map(row => row.length)) })
    paymentKeyHeight.write(PAYMENT_KEY_HEIGHT.usual)
  }

  function save() {
    try {
      // Gaps are not stored: a row of 5, null, 6 is saved as 5, 6, and a row without keys
      // disappears. The screen shows the same after the save, as it then reads the stored layout
      // again.
      saveLayout(keysOnly(layout.rows), columns)
      // Comes after `saveLayout`, so if that throws, the edits stay on screen and still count as
      // unsaved.
      setEdited(null)
      showToast('Keyboard layout saved successfully!', { type: 'success' })
    } catch (error) {
      logCaughtError('Error saving keyboard layout', error, { level: 'error' })
      showToast('Failed to save keyboard layout', { type: 'error' })
    }
  }

  return (
    <section className="grid grid-cols-1 gap-3.5">
      <header className="flex items-center justify-between gap-3">
        <h3 className="font-semibold">Keyboard Layout Settings</h3>
        <Button onClick={save}>Save Layout</Button>
      </header>
      <div className="flex flex-wrap items-end gap-x-6 gap-y-3">
        <fieldset className="flex items-center gap-2">
          <legend className="ui-field__label mb-1.25">Columns per Row:</legend>
          <Button
            variant="quiet"
            title="Fewer columns"
            disabled={columns === 1}
            onClick={() => setEdited(withFewerColumns(layout))}
          >
            −
          </Button>
          <output className="w-6 text-center tabular-nums">{columns}</output>
          <Button
            variant="quiet"
            title="More columns"
            onClick={() => setEdited({ ...layout, columns: columns + 1 })}
          >
            +
          </Button>
        </fieldset>
        <div className="min-w-40 flex-1">
          <Slider
            label="Payment key height:"
            unit="%"
            min={PAYMENT_KEY_HEIGHT.min}
            max={PAYMENT_KEY_HEIGHT.max}
            step={5}
            value={height}
            onChange={paymentKeyHeight.write}
          />
        </div>
        <div className="flex gap-2">
          <Button variant="quiet" onClick={() => setEdited({ columns, rows: [...shownRows(layout), []] })}>
            + Add Row
          </Button>
          <Button variant="quiet" onClick={reset}>
            Reset to Default
          </Button>
        </div>
      </div>
      <KeyGrid arrangement={layout} buttons={buttons} onChange={setEdited} />
    </section>
  )
}
