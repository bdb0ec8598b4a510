/*
 * Fills the background of a celebration with a two-coloured wash and bits at random places. The
 * theme's entry gives hue, shapes and count; space has a scene of its own, and fireworks add
 * bursts to the falling bits. The random values go into inline styles once, and the style sheet
 * animates from there.
 */
import { type CSSProperties, memo } from 'react'
import type { CelebrationTheme } from '../../../common/display/prefs'
import { Drawing } from './Drawing'
import { THEMES } from './themes'

const between = (least: number, most: number) => least + Math.random() * (most - least)
const upTo = (count: number) => Array.from({ length: count }, (_, place) => place)
const colourOf = (hue: number) => `hsl(${hue} 85% 62%)`

const scattered = () => ({
  left: `${between(0, 100)}%`,
  animationDelay: `${between(0, 2.8)}s`,
  animationDuration: `${between(2.2, 5.6)}s`,
})

/**
 * The width lies between about 0.73em and 2em. The colour shows only in layers filled with
 * `currentColor`, such as `paper`; other shapes keep their own.
 */
const falling = () =>
  ({
    ...scattered(),
    width: `${between(16, 44) / 22}em`,
    color: colourOf(between(0, 360)),
    '--drift': `${between(-24, 24)}px`,
    '--turn': `${between(-40, 40)}deg`,
  }) as CSSProperties // whose type knows no variables

/** Moved by the style sheet alone. Never drawn again, since every drawing scatters it anew. */
export const Scenery = memo(function Scenery({ theme }: { theme: CelebrationTheme }) {
  const { hue, shapes, count } = THEMES[theme]
  const wash = (degrees: number, place: string) =>
    `radial-gradient(circle at ${place}, hsl(${degrees} 85% 50% / 0.35), transparent 55%)`
  // The remainder deals the shapes out in turn: with three of them, place 4 gets the second. The
  // bursts step their hue by 60, so the seventh, at 360, is as red as the first.
  return (
    <div
      className="scenery"
      aria-hidden="true"
      style={{ background: `${wash(hue, '10% 10%')}, ${wash(hue + 50, '90% 90%')}` }}
    >
      {theme === 'space' ? (
        <Space stars={count} />
      ) : (
        upTo(count).map(place => (
          <Drawing
            key={place}
            shape={shapes[place % shapes.length] ?? shapes[0]}
            className="scenery-bit"
            style={falling()}
          />
        ))
      )}
      {theme === 'fireworks' &&
        upTo(7).map(place => (
          <i
            key={place}
            className="scenery-burst"
            style={{
              left: `${between(12, 88)}%`,
              top: `${between(10, 58)}%`,
              animationDelay: `${between(0, 2.4)}s`,
              color: colourOf(place * 60),
            }}
          />
        ))}
    </div>
  )
})

/**
 * The heights are computed and not drawn by lot, which spreads the stars evenly: places 0, 1 and 5
 * give 8%, 25% and 9%. As 17 and 84 share no factor, no height comes twice within 84 stars, and
 * all lie from 8% to 91%.
 */
function Space({ stars }: { stars: number }) {
  return (
    <>
      <i className="scenery-planet" style={{ left: '3%', top: '8%', width: '3.4em', color: colourOf(25) }} />
      <i
        className="scenery-planet"
        style={{ right: '4%', bottom: '10%', width: '2.2em', color: colourOf(200) }}
      />
      {upTo(stars).map(place => (
        <Drawing
          key={place}
          shape="dot"
          className="scenery-star"
          style={{
            ...scattered(),
            top: `${8 + ((17 * place) % 84)}%`,
            width: between(1, 3.8),
            opacity: between(0.28, 1),
          }}
        />
      ))}
      {upTo(3).map(place => (
        <i key={place} className="scenery-meteor" style={scattered()} />
      ))}
      <Drawing shape="rocket" className="scenery-rocket" />
    </>
  )
}
