/*
 * Lets the user pick a worksheet and a header row, and starts the reading on request. The choices
 * live with the parent: each change is reported through `onChange` and comes back in `chosen`,
 * while `onRead` gets both values only when the button is pressed.
 */
import { Button } from '../../ui/controls/Button'
import { Select } from '../../ui/controls/Select'
import { NumberField } from '../../ui/form/NumberField'
import { Fields } from './parts'

interface Props {
  words: { headerRow: string; read: string }
  /**
   * Without sheets the choice of worksheet is not shown. `headerRow` is null while its field is
   * empty.
   */
  chosen: { sheets: string[]; sheet: string; headerRow: number | null }
  disabled: boolean
  onChange: (changes: { sheet: string } | { headerRow: number | null }) => void
  onRead: (sheet: string, headerRow: number) => void
}

export function SheetOptions({
  words,
  chosen: { sheets, sheet, headerRow },
  disabled,
  onChange,
  onRead,
}: Props) {
  // A header row of null, 0 or 101 disables the button, while 100 is still accepted. The `?? 1`
  // below therefore only settles the type.
  return (
    <section aria-label="Spreadsheet options" className="ui-card">
      <Fields>
        {sheets.length > 0 && (
          <Select
            label="Worksheet"
            disabled={disabled}
            options={sheets.map(name => ({ value: name, label: name }))}
            value={sheet}
            onChange={sheet => onChange({ sheet })}
          />
        )}
        <NumberField
          kind="whole"
          label={words.headerRow}
          disabled={disabled}
          value={headerRow}
          onChange={headerRow => onChange({ headerRow })}
        />
        <Button
          variant="quiet"
          disabled={disabled || !headerRow || headerRow > 100}
          onClick={() => onRead(sheet, headerRow ?? 1)}
        >
          {words.read}
        </Button>
      </Fields>
    </section>
  )
}
