/*
 * Draws a page icon in one of five styles, as a group to be placed inside the SVG of `PageIcon`.
 * Four styles fit the shared outline into a frame by a transform; `pixel` asks for a path of its
 * own by name. The colours come from variables that `PageIcon` sets, with the theme's accents as a
 * fallback.
 */
import type { PageIconName } from './glyphs'
import { PAGE_ICON_GLYPHS } from './glyphs'
import { pixelIconPath } from './pixelGrids'

/**
 * `PageIcon` looks up the chosen style here and draws layered artwork for one that is not listed.
 * Each name needs an entry in `drawings`.
 */
export const DESIGNED_ICON_STYLES = ['studio', 'isometric', 'orbital', 'blueprint', 'pixel'] as const
type DesignedIconStyle = (typeof DESIGNED_ICON_STYLES)[number]

const MAIN = 'var(--icon-palette-main, var(--ui-accent))'
const SECOND = 'var(--icon-palette-second, var(--ui-accent2))'
const TEXT = 'var(--ui-text, currentColor)'
const DANGER = '#ef4444'

interface DesignedIconProps {
  name: PageIconName
  design: DesignedIconStyle
  isDanger: boolean
}

/** The outline of the page in the frame of its style. What deletes something is red. */
export function DesignedIcon({ name, design, isDanger }: DesignedIconProps) {
  const glyph = PAGE_ICON_GLYPHS[name]
  // Only the outline turns red; frames and shadows keep their colours.
  const ink = (color: string) => (isDanger ? DANGER : color)
  // Functions, so that only the chosen style is built and `pixelIconPath` runs for `pixel` alone.
  const drawings = {
    studio: () => (
      <>
        <path
          d={glyph}
          transform="translate(1 1) scale(.9)"
          stroke={SECOND}
          strokeWidth={3.4}
          opacity={0.32}
        />
        <path d={glyph} transform="scale(.9)" stroke={ink(MAIN)} strokeWidth={1.9} />
      </>
    ),
    // The matrix lays the outline on the top face: its middle (12, 12) lands on (12.2, 10), and
    // that face is centred on (12, 10). The block reaches down to y = 25, which needs the wider
    // view box that `PageIcon` gives these styles.
    isometric: () => (
      <>
        <path d="M1 10 12 3l11 7v8l-11 7-11-7z" fill={SECOND} />
        <path d="M1 10l11 7 11-7-11-7z" fill={MAIN} />
        <path d="M12 17v8L1 18v-8z" fill="var(--ui-icon-soft)" />
        <path
          d={glyph}
          transform="matrix(.55 -.32 .55 .32 -1 10)"
          stroke={ink('var(--ui-bg, #000)')}
          strokeWidth={2.2}
        />
      </>
    ),
    orbital: () => (
      <>
        <path d="M21 12a9 9 0 1 1-9-9" stroke={MAIN} strokeWidth={1.4} />
        <ellipse cx={12} cy={12} rx={12} ry={4} transform="rotate(-35 12 12)" stroke={SECOND} />
        <circle cx={19} cy={4} r={2} fill={SECOND} />
        <path d={glyph} transform="translate(5 5) scale(.58)" stroke={ink(TEXT)} strokeWidth={2.1} />
      </>
    ),
    // Scaled by .75 the grid of 24 measures 18, so a shift of 3 centres it. The stroke shrinks as
    // well, from 1.5 to about 1.1.
    blueprint: () => (
      <>
        <path d="M0 5V0h5M19 0h5v5M24 19v5h-5M5 24H0v-5M12 0v3M24 12h-3M12 24v-3M0 12h3" stroke={SECOND} />
        <path d={glyph} transform="translate(3 3) scale(.75)" stroke={ink(MAIN)} strokeWidth={1.5} />
        <path d="M1 22l3-3M20 3l3-3" stroke={TEXT} strokeWidth={0.7} />
      </>
    ),
    pixel: () => <path d={pixelIconPath(name)} fill={ink(MAIN)} />,
  }
  return <g data-icon-design={design}>{drawings[design]()}</g>
}
