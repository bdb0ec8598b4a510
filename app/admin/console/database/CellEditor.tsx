import type { CellInput, TableColumn } from '../../../../common/console/tables'
import { Select } from '../../../ui/controls/Select'
import { TextArea } from '../../../ui/form/TextArea'
import { TextField } from '../../../ui/form/TextField'
import { formatDbTimeValue, isTime, textOf } from './cells'

const WHOLE_NUMBERS = ['smallint', 'integer', 'bigint']
const FRACTIONS = ['numeric', 'real', 'double precision']

interface Props {
  column: TableColumn
  value: unknown
  onChange: (value: CellInput) => void
  disabled: boolean
  /** In the drawer, where there is more room than in a row. */
  isRoomy?: boolean
}

/** The field that fits the type of a column. An emptied one means null. */
export function CellEditor({ column: { name, type, nullable }, value, onChange, disabled, isRoomy }: Props) {
  const shared = { label: name, hideLabel: true, disabled, value: textOf(value) }
  if (type === 'boolean') {
    const options = [...(nullable ? ['(null)'] : []), 'true', 'false'].map(label => ({ value: label, label }))
    return (
      <Select
        {...shared}
        options={options}
        value={shared.value || '(null)'}
        onChange={next => onChange(next === '(null)' ? null : next === 'true')}
      />
    )
  }
  const field = { ...shared, onChange: (text: string) => onChange(text || null) }
  if (type.startsWith('json'))
    return <TextArea {...field} rows={isRoomy ? 6 : 3} placeholder={isRoomy ? '{ }' : undefined} />
  if (type === 'text') return <TextArea {...field} rows={isRoomy ? 3 : 2} />
  if (isTime(type))
    return (
      <TextField
        {...field}
        placeholder={isRoomy ? 'YYYY-MM-DDTHH:MM:SSZ' : 'ISO / UTC Z'}
        help={formatDbTimeValue(type, value)}
      />
    )
  // Not the browser's number field, which calls a mistyped number empty, and so would make it null.
  return (
    <TextField
      {...field}
      inputMode={WHOLE_NUMBERS.includes(type) ? 'numeric' : FRACTIONS.includes(type) ? 'decimal' : undefined}
    />
  )
}
