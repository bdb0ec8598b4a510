/*
 * Draws the card shown after a sale, or a preview of it when the celebration carries no bill. The
 * words and the theme are drawn once by `buildCelebration`, and that one theme also picks the
 * scenery behind the card.
 */
import './celebration.css'
import { useState } from 'react'
import type { DisplayPrefs } from '../../../common/display/prefs'
import { Sum } from '../screen/Sum'
import type { Celebration } from '../stream/createShow'
import { buildCelebration } from './buildCelebration'
import { Scenery } from './Scenery'

interface SceneProps {
  celebration: Celebration
  prefs: DisplayPrefs
  /** Without scenery: the device is weak, or busy with a video. */
  isCalm: boolean
}

/** Thanks the customer and shows what he paid. Every celebration needs its own `key`. */
export function CelebrationScene({ celebration: { bill, theme }, prefs, isCalm }: SceneProps) {
  // Kept in state because the draw is random: built on each render, the text would change while
  // the customer reads it.
  const [words] = useState(() => buildCelebration(bill?.customer_name ?? null, prefs, theme))
  const kicker = bill ? words.kicker : 'Preview'
  // One sum is the main one. For a total of 900 with 1000 paid, the change of 100 is main and the
  // total plain; without change the total is main. Discount, paid and change have no row at 0.
  return (
    <div role="dialog" aria-live="polite" aria-label={kicker} className="celebration">
      {!isCalm && <Scenery theme={words.theme} />}
      <div className="celebration-card">
        <small>{kicker}</small>
        <h2 lang={words.titleLang}>{words.title}</h2>
        <p lang={words.titleLang}>{words.sub}</p>
        {bill && (
          <>
            <dl className="display-sums">
              {bill.totalDiscount > 0 && (
                <Sum label={words.discountLabel} amount={bill.totalDiscount} kind="deal" />
              )}
              <Sum
                label={words.totalLabel}
                amount={bill.total}
                kind={bill.changeAmount > 0 ? undefined : 'main'}
              />
              {bill.paidAmount > 0 && <Sum label={words.paidLabel} amount={bill.paidAmount} />}
              {bill.changeAmount > 0 && (
                <Sum label={words.changeLabel} amount={bill.changeAmount} kind="main" />
              )}
            </dl>
            <small>{words.wait}</small>
          </>
        )}
      </div>
    </div>
  )
}
