/*
 * Shows the expenses of the period in up to three levels: categories, the notes within one
 * category, and the single expenses under one note. What is chosen is not kept in state here but
 * read from the current step, so each press sends a new path up through onSteps and the panels
 * follow from it. Both periods go into the grouping, which gives every group its share and its
 * trend.
 */
import { useEffect, useRef } from 'react'
import { sumOf } from '../../../../common/money'
import { groupExpenses, type ReportExpense } from '../../../../common/reports/expenses'
import { formatApiDateTime } from '../../../../common/time/dateDisplay'
import { List, ListRow } from '../../../ui/lists/List'
import { money, TrendBadge } from '../formats'
import { type DetailProps, Frame, Rows } from './Frame'

/** What was spent, by category and then by note, beside the period before. */
export function ExpensesDetail(props: DetailProps) {
  const { report, onSteps } = props
  const { of: category, note } = props.step
  // Applied to this period and to the previous one alike, so that the notes of a category are
  // compared with the same category before.
  const inCategory = (expenses: ReportExpense[]) => expenses.filter(expense => expense.category === category)
  // Feeds the category total, the note groups and the single expenses, so the three agree. Without
  // a category it is computed but not shown.
  const spent = inCategory(report.expenses)
  const panel = useRef<HTMLDivElement>(null)
  // The notes may open below the fold, and 'nearest' scrolls no further than needed to bring them
  // into sight. Only the category is a dependency, so choosing a note does not move the page.
  useEffect(() => {
    if (category) panel.current?.scrollIntoView({ block: 'nearest' })
  }, [category])

  const view = 'expenses'
  // The path is rebuilt from the expenses view, not appended to, so another category replaces the
  // former one and drops its note. With 'Food' and 'Rice' it has three steps; pressing 'Rice'
  // again calls this with 'Food' alone and leaves two; pressing 'Food' again leaves one.
  const choose = (of?: string, note?: string) =>
    onSteps([
      { view },
      ...(of ? [{ view, of } as const] : []),
      ...(note ? [{ view, of, note } as const] : []),
    ])
  return (
    <Frame {...props} title="Added Expenses" tools={props.dateBar}>
      <div className="ui-card">
        <p className="text-sm text-muted">Total expenses</p>
        <p className="text-3xl font-semibold tabular-nums">{money(report.totalExpenses)}</p>
        <p className="text-sm text-muted">
          <TrendBadge percent={report.expensesTrendPct} /> vs previous period
        </p>
      </div>
      <div className="grid grid-cols-1 items-start gap-space wide:auto-cols-fr wide:grid-flow-col wide:grid-cols-none">
        <Rows>
          <Groups
            groups={groupExpenses(report.expenses, report.previousExpenses, 'category')}
            chosen={category}
            empty="No expenses in this date range"
            onChoose={choose}
          />
        </Rows>
        {category && (
          <div ref={panel} className="grid grid-cols-1 gap-space">
            <Rows>
              <h3 className="flex justify-between gap-3 p-4 font-semibold">
                {`${category} — Notes`}{' '}
                <span className="tabular-nums">{money(sumOf(spent, expense => expense.cents))}</span>
              </h3>
              <Groups
                groups={groupExpenses(spent, inCategory(report.previousExpenses), 'note')}
                chosen={note}
                empty={`No notes in ${category} for this period`}
                onChoose={name => choose(category, name)}
              />
            </Rows>
            {note && (
              <Rows>
                <List
                  items={spent.filter(expense => expense.note === note)}
                  getKey={expense => expense.key}
                  empty={{ title: 'No data' }}
                  renderItem={expense => (
                    <ListRow
                      title={expense.note}
                      note={formatApiDateTime(new Date(expense.atMs))}
                      end={money(expense.cents)}
                    />
                  )}
                />
              </Rows>
            )}
          </div>
        )}
      </div>
    </Frame>
  )
}

interface GroupsProps {
  groups: ReturnType<typeof groupExpenses>
  chosen: string | undefined
  /**
   * Also the reset key of the list. The text for notes contains the category name, so the key
   * changes when another category is chosen.
   */
  empty: string
  /** Without a name when the chosen one is pressed again. */
  onChoose: (name?: string) => void
}

function Groups({ groups, chosen, empty, onChoose }: GroupsProps) {
  return (
    <List
      items={groups}
      resetKey={empty}
      getKey={group => group.name}
      empty={{ title: empty }}
      renderItem={({ name, count, cents, sharePct, trendPct }) => (
        <ListRow
          title={`${name} (${count})`}
          note={`${sharePct.toFixed(1)}%`}
          end={money(cents)}
          endNote={<TrendBadge percent={trendPct} />}
          selected={name === chosen}
          onClick={() => onChoose(name === chosen ? undefined : name)}
        />
      )}
    />
  )
}
