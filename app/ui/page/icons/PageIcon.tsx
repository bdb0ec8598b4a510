import './pageIcons.css'
import { type CSSProperties, type SVGProps, useContext } from 'react'
import { DESIGNED_ICON_STYLES, DesignedIcon } from './DesignedIcon'
import type { PageIconName } from './glyphs'
import type { IconStyle } from './iconStyles'
import { layeredArtwork } from './layeredArtwork'
import { PageIconStyleContext } from './PageIconStyleContext'
import { ICON_PALETTE_MAIN, ICON_PALETTE_SECOND, ICON_PALETTES, isDangerIcon } from './palettes'

interface PageIconProps extends Omit<SVGProps<SVGSVGElement>, 'name' | 'ref'> {
  name: PageIconName
  size?: number
  /** Draws this style, whatever the person has chosen. */
  'data-preview-icon-style'?: IconStyle
}

/** The picture of a page or an action in the style that the person has chosen. Its name stands beside it. */
export function PageIcon({ name, size = 24, style, ...attributes }: PageIconProps) {
  const chosen = useContext(PageIconStyleContext)
  const iconStyle = attributes['data-preview-icon-style'] ?? chosen
  const palette = ICON_PALETTES[name]
  // A name may come from a stored setting.
  if (palette === undefined) return null
  const design = DESIGNED_ICON_STYLES.find(designed => designed === iconStyle)
  const artwork = layeredArtwork(name)
  const colors = {
    '--icon-palette-main': ICON_PALETTE_MAIN[palette],
    '--icon-palette-second': ICON_PALETTE_SECOND[palette],
  }
  return (
    <svg
      fill="none"
      strokeLinecap="round"
      strokeLinejoin="round"
      aria-hidden="true"
      focusable="false"
      {...attributes}
      width={size}
      height={size}
      viewBox={design ? '-1 -1 26 26' : `0 0 ${artwork.box} ${artwork.box}`}
      data-page-icon={name}
      data-icon-style={iconStyle}
      style={{ ...colors, ...style } as CSSProperties} // React's types know no variables.
    >
      {design ? (
        <DesignedIcon name={name} design={design} isDanger={isDangerIcon(name)} />
      ) : (
        artwork.layers.map(([tone, path]) => (
          <path key={path} data-icon-tone={tone} strokeWidth={artwork.box === 48 ? 2.4 : 1.6} d={path} />
        ))
      )}
    </svg>
  )
}
