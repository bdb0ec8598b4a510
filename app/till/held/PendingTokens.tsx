/*
 * Lists exchange tokens above the held bills, one row each, and passes a tapped one to the caller,
 * which applies it.
 */
import { formatRupeesCompact } from '../../../common/money'
import { firstText } from '../../../common/text/cleanText'
import { formatApiDateTime } from '../../../common/time/dateDisplay'
import type { ExchangeToken } from '../../data/returns/exchangeTokens'
import { ListRow } from '../../ui/lists/List'
import { itemCount, Rows } from './HeldBillViews'

interface PendingTokensProps {
  tokens: readonly ExchangeToken[]
  /**
   * Gets the whole token; the caller also decides whether the layer closes afterwards.
   */
  onApply: (token: ExchangeToken) => void
}

export function PendingTokens({ tokens, onApply }: PendingTokensProps) {
  // Without tokens not even the heading is shown.
  if (tokens.length === 0) return null
  // A token without a number goes by its id, and a missing note is filtered out, so that no
  // separator is left at the end.
  return (
    <section>
      <h3 className="text-sm font-semibold text-muted">Pending Exchange Tokens · {tokens.length}</h3>
      <Rows>
        {tokens.map(token => (
          <ListRow
            key={token.token_id}
            title={token.token_number || token.token_id}
            note={[
              formatApiDateTime(token.created_at, { hour12: true }),
              `From bill ${token.original_bill_number}`,
              itemCount(token.products.length),
              firstText(token.notes),
            ]
              .filter(Boolean)
              .join(' · ')}
            end={formatRupeesCompact(token.amount)}
            endNote="Apply"
            onClick={() => onApply(token)}
          />
        ))}
      </Rows>
    </section>
  )
}
