/*
 * Shows the original photo and the enhanced one side by side, with a line on the tokens used and
 * their estimated cost. It holds no state, and keeping or dropping the result is left to the
 * caller.
 */
import type { AiTokenUsage } from '../../../../../common/ai/extraction'
import { formatAmount } from '../../../../../common/money'
import type { PaintedPhoto } from '../../../../data/ai/aiPhotos'

/** A photo beside what the AI made of it, and what that cost. */
export function Comparison({ original, result }: { original: string; result: PaintedPhoto }) {
  const { dataUrl, tokens } = result
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the keyboard must be able to scroll it */}
      <section aria-label="Photo comparison" tabIndex={0} className="grid grid-cols-2 gap-3 rounded-card">
        {Object.entries({ Original: original, Enhanced: dataUrl }).map(([name, address]) => (
          <figure key={name} className="grid gap-1.5">
            <figcaption className="text-sm text-muted">{name}</figcaption>
            <img
              src={address}
              alt={`${name} product`}
              className="aspect-square w-full rounded-card bg-raised object-contain"
            />
          </figure>
        ))}
      </section>
      <p className="text-sm text-muted" title={tokens?.pricing_note}>
        {tokens ? describeUsage(tokens) : 'Token usage and cost unavailable'}
      </p>
    </>
  )
}

function describeUsage(usage: AiTokenUsage): string {
  // Missing token counts are taken as 0, but a missing cost stays missing, so that unknown is not
  // shown as free.
  const { prompt_tokens: taken = 0, completion_tokens: given = 0, estimated_cost_lkr: rupees } = usage
  const cost = rupees == null ? 'Cost estimate unavailable' : `Estimated cost Rs. ${formatAmount(rupees)}`
  const count = (tokens: number) => tokens.toLocaleString('en-LK')
  // A reported total wins over the sum. Without one, 1200 in and 300 out give '1,500 tokens (1,200
  // in, 300 out)'.
  return `${cost} · ${count(usage.total_tokens ?? taken + given)} tokens (${count(taken)} in, ${count(given)} out)`
}
