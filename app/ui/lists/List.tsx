import type { ReactNode } from 'react'
import type { MenuItem } from '../layers/Menu'
import { type ListForms, ListNotice } from './ListNotice'
import { RenderWindow } from './RenderWindow'
import { RowWithActions } from './RowWithActions'

interface ListProps<Item> extends ListForms {
  items: readonly Item[]
  getKey: (item: Item, index: number) => string | number
  renderItem: (item: Item, index: number) => ReactNode
  resetKey?: unknown
}

/** More than any screen holds would only keep a cheap device from showing the first ones. */
const ROWS = { initialCount: 30, step: 60 }

export function List<Item>({ items, getKey, renderItem, resetKey, ...forms }: ListProps<Item>) {
  if (items.length === 0) return <ListNotice {...forms} />
  return (
    <div className="ui-list">
      <RenderWindow {...{ items, ...ROWS, getKey, renderItem, resetKey }} />
    </div>
  )
}

interface ListRowProps {
  title: ReactNode
  note?: ReactNode
  /** In front of the words: an icon, a picture. */
  start?: ReactNode
  /** Figures and states, right-aligned. */
  end?: ReactNode
  endNote?: ReactNode
  selected?: boolean
  onClick?: () => void
  /** What else can be done with the row. Actions that a person may not take are left empty. */
  actions?: readonly (MenuItem | false | undefined)[]
  /** What screen readers say of the button that offers them. */
  actionsName?: string
}

export function ListRow(props: ListRowProps) {
  const { title, note, start, end, endNote, selected, onClick, actions = [], actionsName } = props
  const content = (
    <>
      {start && <span className="text-muted">{start}</span>}
      <span className="min-w-0 flex-1">
        <span className="ui-row__title">{title}</span>
        {note && <span className="ui-row__note">{note}</span>}
      </span>
      {(end != null || endNote) && (
        <span className="ui-row__end">
          <span className="font-semibold">{end}</span>
          {endNote && <span className="ui-row__note">{endNote}</span>}
        </span>
      )}
    </>
  )
  const offered = actions.filter(action => !!action)
  if (offered.length > 0) {
    return (
      <RowWithActions {...{ selected, onClick, actionsName }} actions={offered}>
        {content}
      </RowWithActions>
    )
  }
  if (!onClick) return <div className="ui-row">{content}</div>
  return (
    <button type="button" className="ui-row" aria-current={selected || undefined} onClick={onClick}>
      {content}
    </button>
  )
}
