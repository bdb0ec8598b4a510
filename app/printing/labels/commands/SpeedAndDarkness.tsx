/*
 * Draws the controls for picking a label printer's model, speed and darkness, for sending the
 * figures, and for saving them as defaults on this device. The picked figures live in local state,
 * seeded from the saved defaults or the design, while model and saved defaults are read anew at
 * each render. Picking a figure changes only that state; nothing goes to the printer until one of
 * the sending buttons runs its work through printerCommands.
 */
import { type ReactNode, useState } from 'react'
import type { BarcodeTemplateV2 } from '../../../../common/labels/template'
import { Select } from '../../../ui/controls/Select'
import type { LabelPrinter } from '../../printers/chosenLabelPrinter'
import {
  type BarcodePrinterProfile,
  getBarcodePrintDefaults,
  getBarcodePrinterMaxSpeed,
  getBarcodePrinterProfile,
  isWindowsPrinter,
  setBarcodePrinterProfile,
} from '../../printers/labelPrinterProfile'
import {
  clearCommandDefaults,
  resolveCommandValues,
  saveCommandDefaults,
  setPrinterValue,
} from './printerCommands'

/** The button of a command, of which one runs at a time. */
export type DrawButton = (
  label: string,
  busyLabel: string,
  work: (printer: LabelPrinter) => unknown,
) => ReactNode

interface SpeedAndDarknessProps {
  printer: LabelPrinter
  template: BarcodeTemplateV2 | undefined
  button: DrawButton
  onModel: () => void
}

const MODELS: { value: BarcodePrinterProfile; label: string }[] = [
  { value: 'xp_tt426b', label: 'Xprinter XP-TT426B (max 5 IPS)' },
  { value: 'other', label: 'Other ZPL printer' },
]

/**
 * Both ends are included, hence the one added to the length: from 2 to 5 with the unit " IPS" come
 * four options, "2 IPS" to "5 IPS".
 */
const figures = (least: number, most: number, unit = '') =>
  Array.from({ length: most - least + 1 }, (_, step) => ({
    value: least + step,
    label: `${least + step}${unit}`,
  }))

export function SpeedAndDarkness({ printer, template, button, onModel }: SpeedAndDarknessProps) {
  // The initializer runs on mount only, so another printer or template in the props leaves the
  // picked figures as they are. A parent that wants them resolved again has to remount this
  // component, for instance with a new key.
  const [values, setValues] = useState(() => resolveCommandValues(printer, template))
  const model = getBarcodePrinterProfile(printer)
  const saved = getBarcodePrintDefaults(printer)
  // Darkness is compared with null because 0 is a valid setting that a plain truth test would
  // drop. Entries that come out false or empty are filtered out before joining: a saved 4 and 0
  // read "4 IPS · darkness 0".
  const savedWords = [
    saved.speed && `${saved.speed} IPS`,
    saved.darkness !== null && `darkness ${saved.darkness}`,
  ]

  // The model has to be stored first, because the highest speed is looked up from the printer
  // alone, without the chosen model being passed. A picked 8 then becomes 5 where the limit is 5,
  // and a lower speed stays as it was.
  function chooseModel(chosen: BarcodePrinterProfile) {
    setBarcodePrinterProfile(printer, chosen)
    setValues({ ...values, speed: Math.min(values.speed, getBarcodePrinterMaxSpeed(printer)) })
    onModel()
  }

  // Clearing comes first, since resolveCommandValues prefers saved values and would otherwise
  // bring the old ones straight back.
  function followDesigns() {
    clearCommandDefaults(printer)
    setValues(resolveCommandValues(printer, template))
  }

  return (
    <>
      <div className="grid grid-cols-1 items-end gap-3 sm:grid-cols-2">
        <Select
          className="col-span-full"
          label="Printer model"
          options={MODELS}
          value={model}
          onChange={chooseModel}
        />
        <Select
          label="Printer speed (IPS)"
          options={figures(2, getBarcodePrinterMaxSpeed(printer), ' IPS')}
          value={values.speed}
          onChange={speed => setValues({ ...values, speed })}
        />
        {button('Set printer speed', 'Sending…', to => setPrinterValue(to, 'speed', values.speed))}
        <Select
          label="Darkness (0–30)"
          options={figures(0, 30)}
          value={values.darkness}
          onChange={darkness => setValues({ ...values, darkness })}
        />
        {button('Set printer darkness', 'Sending…', to => setPrinterValue(to, 'darkness', values.darkness))}
      </div>
      <div className="flex flex-wrap gap-2 *:flex-auto">
        {button('Use speed & darkness for all ZPL designs', 'Sending…', to =>
          saveCommandDefaults(to, values),
        )}
        {saved.enabled && button('Use each design’s settings again', '…', followDesigns)}
      </div>
      {saved.enabled && (
        <p role="status" className="text-sm font-semibold">
          Saved on this device: {savedWords.filter(Boolean).join(' · ')}
        </p>
      )}
      <p className="text-xs text-muted">
        {model === 'xp_tt426b'
          ? 'The XP-TT426B is rated up to 5 IPS. Saved designs above that limit are capped to 5 IPS when sent to this printer.'
          : 'Choose the correct printer model. Supported speeds vary by printer.'}
        {
          ' This connection confirms delivery, not acceptance; print a configuration label to check. Saved defaults override ZPL designs on this device.'
        }
        {isWindowsPrinter(printer) &&
          ' Set printer speed and Set printer darkness also save that value for subsequent Windows ZPL labels.'}
      </p>
    </>
  )
}
