/*
 * Lists the distinct account or supplier names of the mapped columns and lets the user decide
 * which saved record each one stands for. The names come from the flow's rows, the candidates from
 * `saved`, and each choice goes back through `choose` into the flow. An untouched name keeps the
 * empty value, whose label tells what happens by default.
 */
import { type ReactNode, useMemo } from 'react'
import { exactMatches, type NameKind, type SavedName } from '../../../../common/console/sheetImports'
import { Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { RenderWindow } from '../../../ui/lists/RenderWindow'
import { formatWholeNumber } from '../../console/format'
import { Fields, Folded, Note } from '../parts'
import type { ControlsProps } from './description'
import { cellsOf } from './flow'

/**
 * Accounts are gathered from two columns, so a name used on both sides is listed, and decided,
 * once.
 */
const KINDS = {
  accounts: { one: 'account', heading: 'Account names in the file', fields: ['from_account', 'to_account'] },
  suppliers: { one: 'supplier', heading: 'Supplier names in the file', fields: ['supplier_name'] },
}

/**
 * Ids become text because the choices are stored as text. The number in the label tells apart
 * records of the same name.
 */
export const savedOptions = (saved: SavedName[]) =>
  saved.map(({ id, name }) => ({ value: String(id), label: `${name} (#${id})` }))

/** Each name of the sheet with the saved record that it will mean. `children` explain it. */
export function NameList({
  kind,
  flow,
  saved,
  choose,
  children,
}: ControlsProps & { kind: NameKind; children: ReactNode }) {
  const { one, heading, fields } = KINDS[kind]
  const { rows, mapping } = flow
  const records = saved[kind]
  // Matching each name against the saved records is repeated only when one of these inputs
  // changes. `fields` comes from a module constant, so its identity is stable and does not upset
  // the memo.
  const { names, missing } = useMemo(() => {
    const names = [...new Set(fields.flatMap(field => cellsOf({ rows, mapping }, field)))]
      .filter(Boolean)
      .sort(new Intl.Collator().compare)
    return { names, missing: names.filter(name => exactMatches(records, name).length === 0).length }
  }, [rows, mapping, fields, records])
  // Also the case while none of the columns is mapped, since `cellsOf` then gives no texts. It has
  // to stay below the hook, which must run at every render.
  if (names.length === 0) return null
  const choices = flow.names[kind]

  function firstOptions(name: string) {
    // Only the first two matches matter: none offers creation, one is named as the automatic
    // result, and two or more ask for a choice.
    const [match, another] = exactMatches(records, name)
    if (match)
      return [{ value: '', label: another ? 'Choose one exact match' : `Match ${name} (#${match.id})` }]
    return [
      {
        value: '',
        label: kind === 'accounts' || flow.createsSuppliers ? 'Create from sheet' : 'Select a supplier',
      },
      { value: 'create', label: `Create new ${one} named ${name}` },
    ]
  }

  // `names` is replaced as a whole by the flow, so a change must copy the other kind and the other
  // names along. `Object.hasOwn` keeps a sheet name like "constructor" from finding an inherited
  // property.
  return (
    <div className="grid grid-cols-1 gap-1 border-t border-line pt-3">
      <h4 className="text-sm font-semibold">{heading}</h4>
      <Note>{children}</Note>
      {kind === 'suppliers' && missing > 0 && (
        <ToggleRow
          label={`Create all ${formatWholeNumber(missing)} missing suppliers using their names exactly as written in the sheet.`}
          checked={flow.createsSuppliers}
          onChange={createsSuppliers => choose({ createsSuppliers })}
        />
      )}
      <Folded
        summary={`Review or change ${formatWholeNumber(names.length)} ${one} names`}
        open={names.length <= 8}
      >
        <Fields>
          <RenderWindow
            items={names}
            initialCount={30}
            step={30}
            getKey={name => name}
            renderItem={name => (
              <Select
                label={name}
                className="[overflow-wrap:anywhere]"
                options={[...firstOptions(name), ...savedOptions(records)]}
                value={(Object.hasOwn(choices, name) && choices[name]) || ''}
                onChange={choice =>
                  choose({ names: { ...flow.names, [kind]: { ...choices, [name]: choice } } })
                }
              />
            )}
          />
        </Fields>
      </Folded>
    </div>
  )
}
