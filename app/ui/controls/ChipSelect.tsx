/*
 * Draws a field as a row of large chips that folds down to the chosen one. The choice itself lives
 * with the caller; here only the wish to see all chips again is kept, and folding follows from the
 * two together. A chip reports its tap to one handler, which either unfolds the row or passes the
 * value on. Options with a hold action get long-press handlers in place of a plain click.
 */
import { useId, useState } from 'react'
import { classes } from '../classes'
import { Icon } from './Icon'
import { useLongPress } from './useLongPress'

interface ChipOption<Value> {
  value: Value
  label: string
  /** A quiet second line. */
  sub?: string
  icon?: string
  onHold?: () => void
}

interface ChipSelectProps<Value> {
  label: string
  options: readonly ChipOption<Value>[]
  /**
   * A value that no option has counts as no choice, so all chips are shown.
   */
  value: string | undefined
  onChange: (value: Value) => void
  help?: string
  fault?: string
  className?: string
}

/** One choice among a few large chips. Once it is made only that chip stays, and a press on it brings the others back. */
export function ChipSelect<Value extends string>(props: ChipSelectProps<Value>) {
  const { label, options, value, onChange, help, fault, className } = props
  const [isUnfolded, setUnfolded] = useState(false)
  const noteId = useId()
  const chosen = options.find(option => option.value === value)
  const isFolded = chosen !== undefined && !isUnfolded

  // With "a" chosen the row is folded: the first press calls no `onChange` and sets unfolded to
  // true. The next press reports its option, even if that is "a" again, and sets it to false. The
  // row then folds as soon as `value` names an option.
  function press(option: ChipOption<Value>) {
    if (!isFolded) onChange(option.value)
    setUnfolded(isFolded)
  }

  return (
    <fieldset
      className={classes('ui-field grid-cols-1', className)}
      aria-describedby={fault || help ? noteId : undefined}
    >
      <legend className="ui-field__label mb-1.25">{label}</legend>
      <div className="flex flex-wrap gap-2">
        {(isFolded ? [chosen] : options).map(option => (
          <LargeChip
            key={option.value}
            option={option}
            isChosen={option === chosen}
            isFaulty={Boolean(fault)}
            changes={isFolded ? label.replace(' *', '') : undefined}
            onTap={() => press(option)}
          />
        ))}
      </div>
      {(fault || help) && (
        <span
          id={noteId}
          role={fault ? 'alert' : undefined}
          className={fault ? 'ui-field__fault' : 'ui-field__help'}
        >
          {fault || help}
        </span>
      )}
    </fieldset>
  )
}

interface LargeChipProps {
  option: ChipOption<string>
  isChosen: boolean
  isFaulty: boolean
  /** The name of the field, while this chip stands for all of it. */
  changes: string | undefined
  onTap: () => void
}

function LargeChip({ option, isChosen, isFaulty, changes, onTap }: LargeChipProps) {
  const { label, sub, icon, onHold } = option
  // Called whether or not the option has `onHold`, since a hook may not depend on a condition; the
  // handlers are used only where it has one.
  const holding = useLongPress({
    onTap,
    onHold() {
      // Not every browser has `vibrate`, hence the `?.`; the pulse lasts 12 ms.
      navigator.vibrate?.(12)
      onHold?.()
    },
  })
  return (
    <button
      type="button"
      aria-pressed={isChosen}
      {...(onHold ? holding : { onClick: onTap })}
      className={classes(
        'flex min-h-11 max-w-full flex-auto select-none items-center gap-2 rounded-control border px-2.5 py-1 text-left',
        isChosen ? 'border-accent bg-accent-light' : isFaulty ? 'border-bad' : 'border-line hover:bg-raised',
      )}
    >
      {icon && <Icon of={icon} className="text-muted" />}
      <span className="min-w-0 flex-1">
        {/* Two accounts of one bank may differ only at the end of their names. */}
        <span className="line-clamp-2 text-sm font-medium [overflow-wrap:anywhere]">{label}</span>
        {sub && <span className="block truncate text-xs text-muted">{sub}</span>}
      </span>
      {changes && (
        <span className="text-xs text-accent-ink">
          Change<span className="sr-only"> {changes}</span>
        </span>
      )}
    </button>
  )
}
