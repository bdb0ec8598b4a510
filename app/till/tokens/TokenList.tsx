/*
 * Lists the exchange tokens and lets the cashier reprint one or put its goods on the bill. The
 * list reads its tokens through useLive and draws a card for each. A card hands its token to
 * applyExchangeToken, which reads the token again, checks it and tells the cashier itself when it
 * refuses. onCalled runs after a success and not after a refusal.
 */
import { formatRupeesCompact, readCents } from '../../../common/money'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import { type ExchangeToken, getAllExchangeTokens } from '../../data/returns/exchangeTokens'
import { printExchangeToken } from '../../printing/slips/exchangeTokenSlip'
import { useLive } from '../../storage/live/useLive'
import { Button } from '../../ui/controls/Button'
import { exchange } from '../../ui/controls/icons'
import { State } from '../../ui/controls/State'
import { useTask } from '../../ui/form/useTask'
import { List, ListRow } from '../../ui/lists/List'
import { showTillFault, showTillToast } from '../screen/feedback'
import type { Till } from '../screen/tillStore'
import { applyExchangeToken } from './applyToken'

/**
 * Looked up by the token's status, so a new status needs an entry here or its row shows no badge.
 */
const STATES = {
  pending: <State tone="warn">Pending</State>,
  completed: <State tone="good">Completed</State>,
  cancelled: <State tone="bad">Cancelled</State>,
}

/** Every token of the business, newest first. */
export function TokenList({ till, onCalled }: { till: Till; onCalled: () => void }) {
  const { data: tokens = [], forms } = useLive(['exchange_tokens'], getAllExchangeTokens)
  return (
    <List
      {...forms}
      items={tokens}
      getKey={token => token.token_id}
      loadingText="Loading tokens..."
      empty={{ icon: exchange, title: 'No exchange tokens found' }}
      renderItem={token => <ExchangeTokenCard till={till} token={token} onCalled={onCalled} />}
    />
  )
}

function ExchangeTokenCard(props: { till: Till; token: ExchangeToken; onCalled: () => void }) {
  const { till, token, onCalled } = props
  // Each card has a task of its own: while a reprint or a call runs, both buttons of that card are
  // disabled and the other cards stay usable.
  const { isBusy, run } = useTask()
  // Parts that do not apply come out as false or empty and are skipped when drawn. The text
  // doubles as the React key, which works because each part begins with its own label. A token
  // with two products, no discount and no new bill gives three lines: bill, date and products.
  const facts = [
    `Bill: ${token.original_bill_number || 'N/A'}`,
    `Date: ${formatApiDateTime(token.created_at)}`,
    token.products.length > 0 && `Products: ${token.products.length} item(s)`,
    readCents(token.total_discount) > 0 && `Discount: ${formatRupeesCompact(token.total_discount)}`,
    token.new_bill_number && `Used in Bill: ${token.new_bill_number}`,
  ]
  async function call() {
    if (await applyExchangeToken(till, token)) onCalled()
  }
  async function reprint() {
    // An unsuccessful print can come back as a result, so it gets its message here and not through
    // a throw.
    const { success, message } = await printExchangeToken(token)
    if (success) showTillToast('Token reprinted successfully!')
    else showTillFault(message || 'Failed to reprint token.')
  }
  return (
    <div className="border-b border-line">
      <ListRow
        title={token.token_number || token.token_id}
        note={facts.map(
          fact =>
            fact && (
              <span key={fact} className="block">
                {fact}
              </span>
            ),
        )}
        end={
          <>
            <span className="sr-only">Total Value: </span>
            {formatRupeesCompact(token.amount)}
          </>
        }
        endNote={STATES[token.status]}
      />
      <div className="flex justify-end gap-2 px-4 py-2">
        <Button
          variant="quiet"
          size="lg"
          title="Reprint Token"
          disabled={isBusy}
          onClick={() => run(reprint)}
        >
          Reprint
        </Button>
        {token.status === 'pending' && (
          <Button
            variant="accent-soft"
            size="lg"
            title="Add Token Items to Cart"
            disabled={isBusy}
            onClick={() => run(call)}
          >
            Call Token
          </Button>
        )}
      </div>
    </div>
  )
}
