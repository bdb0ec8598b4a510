/*
 * Lists the column names in order with buttons that move one a step up or down. The panel keeps no
 * state: each move builds a full new list for onOrder, and the change shows when the parent passes
 * that list back as names.
 */
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { IconButton } from '../../../ui/controls/IconButton'
import { down, up } from '../../../ui/controls/icons'
import { Head, Note } from '../parts'
import { PRIORITY_COLUMNS } from './cells'

interface Props {
  /**
   * Names must be unique, since a move takes out all that equal the moved one and React uses them
   * as keys.
   */
  names: string[]
  onOrder: (names: string[]) => void
  onReset: () => void
  onDone: () => void
}

export function ColumnOrderPanel({ names, onOrder, onReset, onDone }: Props) {
  // The target index counts in the list without the moved name, which makes it the final index
  // too: in a, b, c, d, moving b to 2 leaves a, c, d and gives a, c, b, d. The disabled buttons at
  // both ends keep it in range.
  function move(name: string, to: number) {
    const others = names.filter(other => other !== name)
    onOrder([...others.slice(0, to), name, ...others.slice(to)])
  }
  return (
    <div className="grid grid-cols-1 gap-2 rounded-control border border-line p-3">
      <Head
        title="Column order"
        end={
          <>
            <Button variant="ghost" size="sm" onClick={onReset}>
              Reset default
            </Button>
            <Button variant="quiet" size="sm" onClick={onDone}>
              Done
            </Button>
          </>
        }
      >
        <Note>Saved on this device for this table</Note>
      </Head>
      <ol className="max-h-64 overflow-auto text-sm">
        {names.map((name, index) => (
          <li key={name} className="flex items-center gap-2">
            <span className="w-6 text-right text-muted tabular-nums">{index + 1}</span>
            <span
              className={classes('flex-1 truncate', PRIORITY_COLUMNS.includes(name) && 'text-accent-ink')}
            >
              {name}
            </span>
            <IconButton
              name={`Move ${name} up`}
              icon={up}
              size="sm"
              disabled={index === 0}
              onClick={() => move(name, index - 1)}
            />
            <IconButton
              name={`Move ${name} down`}
              icon={down}
              size="sm"
              disabled={index === names.length - 1}
              onClick={() => move(name, index + 1)}
            />
          </li>
        ))}
      </ol>
    </div>
  )
}
