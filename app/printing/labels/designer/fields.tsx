import { type ReactNode, useState } from 'react'
import { type Option, Select } from '../../../ui/controls/Select'
import { ToggleRow } from '../../../ui/controls/ToggleRow'
import { Field } from '../../../ui/form/Field'
import { Message } from '../../../ui/form/Message'
import { NumberField } from '../../../ui/form/NumberField'
import { TextField } from '../../../ui/form/TextField'
import { within } from '../engine/layout/units'

/** Fields for one kind of record: each shows a value of it, and turns what is entered into a patch. */
export function fieldsOf<Owner>(owner: Owner, change: (patch: Partial<Owner>) => void) {
  // A computed key widens to any text; the signatures below have checked it against the owner.
  const set = <Key extends keyof Owner>(key: Key, value: unknown) =>
    change({ [key]: value } as Partial<Owner>)
  type KeyOf<Value> = {
    [Key in keyof Owner]-?: NonNullable<Owner[Key]> extends Value ? Key : never
  }[keyof Owner]

  return {
    number(label: string, key: KeyOf<number>, { absent = 0, empty = 0, min, max, whole }: NumberRule = {}) {
      const store = (typed: number | null) => set(key, within(min ?? 0, typed || empty, max ?? Infinity))
      return <Figure label={label} value={Number(owner[key] ?? absent)} whole={whole} onChange={store} />
    },
    text: (label: string, key: KeyOf<string>, { absent = '', placeholder = '' } = {}) => (
      <TextField
        {...{ label, placeholder }}
        className="col-span-full"
        value={String(owner[key] ?? absent)}
        onChange={text => set(key, text)}
      />
    ),
    check: (label: string, key: KeyOf<boolean>, absent = false) => (
      <Wide>
        <ToggleRow label={label} checked={Boolean(owner[key] ?? absent)} onChange={on => set(key, on)} />
      </Wide>
    ),
    /** The first option shows while the field is absent. */
    choice: (
      label: string,
      key: KeyOf<string>,
      options: readonly Option<string>[],
      className = 'col-span-full',
    ) => (
      <Select
        {...{ label, options, className }}
        value={String(owner[key] || options[0]?.value)}
        onChange={value => set(key, value)}
      />
    ),
    color: (label: string, key: KeyOf<string>, absent: string) => (
      <Field label={label}>
        {wiring => (
          <input
            {...wiring}
            type="color"
            className="ui-input h-field cursor-pointer p-1"
            value={String(owner[key] || absent)}
            onChange={event => set(key, event.target.value)}
          />
        )}
      </Field>
    ),
  }
}

interface NumberRule {
  /** Shown while the field is absent. */
  absent?: number
  /** Stored for an empty field, and for 0. */
  empty?: number
  min?: number
  max?: number
  whole?: boolean
}

export const optionsOf = (labels: Record<string, string>) =>
  Object.entries(labels).map(([value, label]) => ({ value, label }))

interface FigureProps {
  label: string
  value: number
  whole?: boolean
  negative?: boolean
  onChange: (typed: number | null) => void
}

/** Shows what was typed until it is left: the "0" of "0.5" is below many a limit, and would be replaced at once. */
export function Figure({ value, whole, onChange, ...field }: FigureProps) {
  const [typed, setTyped] = useState<number | null>()
  return (
    <NumberField
      {...field}
      kind={whole ? 'whole' : 'quantity'}
      value={typed === undefined ? value : typed}
      onChange={next => {
        setTyped(next)
        onChange(next)
      }}
      onBlur={() => setTyped(undefined)}
    />
  )
}

/** Fields two to a row, also in a side panel. */
export function Group({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <section className="grid grid-cols-2 gap-x-3 gap-y-2.5 border-t border-line py-3.5 first:border-0">
      {title && <h3 className="col-span-full font-semibold">{title}</h3>}
      {children}
    </section>
  )
}

export function Wide({ children }: { children: ReactNode }) {
  return <div className="col-span-full min-w-0">{children}</div>
}

export function Hint({ children }: { children: ReactNode }) {
  return <p className="col-span-full text-xs text-muted [overflow-wrap:anywhere]">{children}</p>
}

export function Alert({ children }: { children: ReactNode }) {
  return (
    <Wide>
      <Message isFault>{children}</Message>
    </Wide>
  )
}
