/*
 * Draws a card for choosing one table from a list of names, with a text filter over them. The
 * filter text and the active name belong to the parent, which hears of changes through onFilter
 * and onPick; the card itself remembers just whether its rows are unfolded. Below the xl width
 * there is a dropdown and a button that unfolds the rows, while from xl on the rows show whatever
 * the fold says.
 */
import { useState } from 'react'
import { classes } from '../../../ui/classes'
import { Button } from '../../../ui/controls/Button'
import { Select } from '../../../ui/controls/Select'
import { State } from '../../../ui/controls/State'
import { Message } from '../../../ui/form/Message'
import { SearchField } from '../../../ui/form/SearchField'
import { Head, Note, PickButton } from '../parts'

interface Props {
  names: string[]
  active: string
  filter: string
  /** What is being waited for, if anything. */
  loading: string
  error?: string
  onFilter: (filter: string) => void
  onPick: (name: string) => void
}

/** Beside the rows where there is room, else folded above them. */
export function TableList({ names, active, filter, loading, error, onFilter, onPick }: Props) {
  const [isOpen, setOpen] = useState(false)
  // Trimmed and compared without regard to case, anywhere in the name: " Ord " finds "orders" and
  // "work_orders", and a blank filter keeps all names. The dropdown and the rows both use this
  // result, but the count in the head is that of the unfiltered names.
  const shown = names.filter(name => name.toLowerCase().includes(filter.trim().toLowerCase()))
  // Folding after the pick gives the space back on narrow screens, where the rows stand above the
  // table.
  function pick(name: string) {
    onPick(name)
    setOpen(false)
  }
  return (
    <div className="ui-card grid grid-cols-1 gap-2 p-3">
      <Head
        title="Tables"
        end={
          <Button
            variant="quiet"
            size="sm"
            className="xl:hidden"
            aria-expanded={isOpen}
            onClick={() => setOpen(!isOpen)}
          >
            {isOpen ? 'Hide' : 'Pick'}
          </Button>
        }
      >
        <State>{names.length}</State>
      </Head>
      <Select
        label="Select table"
        hideLabel
        placeholder="Select table…"
        className="xl:hidden"
        options={shown.map(name => ({ value: name, label: name }))}
        value={active || null}
        onChange={pick}
      />
      <div className={classes('grid grid-cols-1 gap-2', !isOpen && 'max-xl:hidden')}>
        <SearchField label="Filter tables" placeholder="Filter tables…" value={filter} onChange={onFilter} />
        <div className="max-h-[60vh] overflow-auto">
          {shown.map(name => (
            <PickButton key={name} isPicked={name === active} onClick={() => pick(name)}>
              {name}
            </PickButton>
          ))}
        </div>
      </div>
      <Message isFault>{error}</Message>
      <Note>{loading || (!error && shown.length === 0 && 'No tables')}</Note>
    </div>
  )
}
