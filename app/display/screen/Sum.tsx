import { formatRupeesCompact } from '../../../common/money'

/** One line of a `display-sums` list. The main one is what the customer looks for. */
export function Sum({ label, amount, kind }: { label: string; amount: number; kind?: 'main' | 'deal' }) {
  return (
    <div data-kind={kind}>
      <dt>{label}</dt>
      <dd>
        {kind === 'deal' && '−'}
        {formatRupeesCompact(amount)}
      </dd>
    </div>
  )
}
