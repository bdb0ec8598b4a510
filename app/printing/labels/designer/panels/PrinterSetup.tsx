/*
 * Draws the printer form: the print protocol, the font on the printer, darkness, speed, the
 * auto-print interval and the test print. Settings live in the design and leave through `change`;
 * two things are held locally, the top speed of the chosen printer and a font path that is not yet
 * usable. Switching the protocol passes the whole design through `syncTemplateProtocolFields`, so
 * that fields depending on it move in the same edit. The test print itself is run by the caller,
 * which also says when it is busy.
 */
import { useEffect, useState } from 'react'
import {
  getPrintProtocol,
  PRINT_PROTOCOLS,
  syncTemplateProtocolFields,
} from '../../../../../common/labels/printProtocols'
import {
  DEFAULT_FONT_FILE,
  isFontFilePath,
  ZPL_FONT_FILE_PRESETS,
} from '../../../../../common/labels/zplText'
import { Button } from '../../../../ui/controls/Button'
import { Select } from '../../../../ui/controls/Select'
import { Slider } from '../../../../ui/controls/Slider'
import { TextField } from '../../../../ui/form/TextField'
import { chosenLabelPrinter } from '../../../printers/chosenLabelPrinter'
import { getBarcodePrinterMaxSpeed } from '../../../printers/labelPrinterProfile'
import { Alert, fieldsOf, Group, Hint, Wide } from '../fields'
import { gridOf } from '../model/sheet'
import type { SetupProps } from './PageSetup'

/**
 * The slider's upper end until the chosen printer is known, and also when there is none or it
 * cannot be looked up.
 */
const FASTEST = 14

export function PrinterSetup({
  design,
  change,
  isPrinting,
  onTestPrint,
}: SetupProps & { isPrinting: boolean; onTestPrint: () => void }) {
  const field = fieldsOf(design, change)
  const mode = getPrintProtocol(design)
  const { columns, rows, slots } = gridOf(design)
  const maxSpeed = useMaxSpeed()
  // The design keeps its own speed when the printer is slower; just the slider is capped. With a
  // speed of 10 and a printer that reaches 6, the knob stands at 6 while the label still says 10
  // IPS and names the limit. The stored value changes when the slider is moved.
  const limit = design.speed > maxSpeed ? ` · current printer limited to ${maxSpeed} IPS` : ''

  function sendAs(print_protocol: string) {
    // The empty object covers an id that is not in the list. Then, as with a protocol that names
    // no text mode, the design's present mode is kept.
    const { zplTextMode } = PRINT_PROTOCOLS.find(({ id }) => id === print_protocol) ?? {}
    change(
      syncTemplateProtocolFields({
        ...design,
        print_protocol,
        zpl_text_mode: zplTextMode ?? design.zpl_text_mode,
      }),
    )
  }

  return (
    <Group title="Printer setup">
      <Select
        label="Send as"
        className="col-span-full"
        options={PRINT_PROTOCOLS.map(({ id, label }) => ({ value: id, label }))}
        value={mode.id}
        help={mode.hint}
        onChange={sendAs}
      />
      {mode.id === 'escpos' && (
        <Alert>
          Zebra label printers do not understand ESC/POS. Switch to <b>1. ZPL Latin</b>, <b>2. ZPL Unicode</b>
          , or <b>4. ZPL Image</b>.
        </Alert>
      )}
      {mode.id === 'zpl_image' && (
        <Hint>
          Sample preview uses English text (e.g. Hair Clip). Double-click any text on the canvas to edit
          preview/override. Barcode uses native ZPL overlay.
        </Hint>
      )}
      {mode.id === 'zpl_unicode' && <PrinterFont design={design} change={change} />}
      <Wide>
        <Slider
          label={`Darkness: ${design.darkness}`}
          hideValue
          min={0}
          max={30}
          value={design.darkness}
          onChange={darkness => change({ darkness })}
        />
        <Slider
          label={`Print speed: ${design.speed} IPS (sent with each print)${limit}`}
          hideValue
          min={2}
          max={maxSpeed}
          value={Math.min(design.speed || 2, maxSpeed)}
          onChange={speed => change({ speed })}
        />
      </Wide>
      <Wide>
        {field.number('Auto-print interval (s)', 'auto_print_interval', {
          absent: 10,
          empty: 10,
          whole: true,
        })}
      </Wide>
      {field.check('Set as default', 'is_default')}
      <Button variant="quiet" className="col-span-full" busy={isPrinting} onClick={onTestPrint}>
        {isPrinting ? 'Sending test label…' : 'Test print sample label'}
      </Button>
      <Hint>
        {`Prints ${slots.length} selected sample labels in ${columns} columns × ${rows} rows (ITM-001, Rs. 1,250) with cell gap ${design.cell_gap ?? 0}mm — even before saving.`}
      </Hint>
    </Group>
  )
}

function PrinterFont({ design, change }: SetupProps) {
  const preset = design.zpl_font_file_preset
  // A missing or unlisted preset counts as custom too, so that a path stored with it remains
  // visible and editable.
  const isCustom = preset === 'custom' || !ZPL_FONT_FILE_PRESETS.some(({ value }) => value === preset)
  // Only a whole path enters the design, since it goes into the printer's commands.
  const [unfinished, setUnfinished] = useState<string>()

  function typePath(path: string) {
    // An empty path is let through so that the field can be cleared; it would otherwise count as
    // unfinished.
    const isUsable = path === '' || isFontFilePath(path)
    setUnfinished(isUsable ? undefined : path)
    // Until the typed path is usable the design keeps its previous one, so a print started in the
    // middle of typing uses that.
    if (isUsable) change({ zpl_font_file: path, zpl_font_file_preset: 'custom' })
  }

  // Choosing a listed font stores it both as preset and as path. Choosing "custom" changes the
  // preset alone, which leaves the former path in the field as a starting point.
  return (
    <>
      <Select
        label="Unicode font on printer"
        className="col-span-full"
        options={ZPL_FONT_FILE_PRESETS}
        value={preset ?? DEFAULT_FONT_FILE}
        onChange={file =>
          change({ zpl_font_file_preset: file, ...(file !== 'custom' && { zpl_font_file: file }) })
        }
      />
      {isCustom && (
        <TextField
          label="Custom font path (E: or R: on printer)"
          className="col-span-full"
          placeholder={DEFAULT_FONT_FILE}
          value={unfinished ?? design.zpl_font_file ?? ''}
          fault={unfinished && `Enter a path such as ${DEFAULT_FONT_FILE}.`}
          onChange={typePath}
        />
      )}
    </>
  )
}

function useMaxSpeed(): number {
  const [maxSpeed, setMaxSpeed] = useState(FASTEST)
  // Looked up once when the panel mounts, so a printer chosen later is not noticed until the panel
  // is mounted again.
  useEffect(() => {
    chosenLabelPrinter().then(
      printer => printer && setMaxSpeed(getBarcodePrinterMaxSpeed(printer)),
      () => setMaxSpeed(FASTEST),
    )
  }, [])
  return maxSpeed
}
