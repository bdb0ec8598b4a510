/** The first five are drawn each in its own way, the others are one artwork in different colours. */
export const ICON_STYLES = [
  {
    id: 'studio',
    label: 'Studio · New artwork',
    description: 'New rounded pictograms with offset depth strokes.',
  },
  {
    id: 'isometric',
    label: 'Isometric · 3D tiles',
    description: 'Perspective platforms with sloped top faces and raised symbols.',
  },
  {
    id: 'orbital',
    label: 'Orbital · Space',
    description: 'Compact emblems with orbit rings and satellite details.',
  },
  {
    id: 'blueprint',
    label: 'Blueprint · Technical',
    description: 'Architectural pictograms with precision corner marks.',
  },
  {
    id: 'pixel',
    label: 'Pixel · Arcade',
    description: 'Individually drawn block silhouettes, built from square pixels.',
  },
  {
    id: 'theme',
    label: 'Theme · Original',
    description: 'Original layered artwork in your two accent colours.',
  },
  {
    id: 'multicolor',
    label: 'Multicolour · Layered',
    description: 'Individual colours and dimensional layers.',
  },
  { id: 'outline', label: 'Contour · Outline', description: 'Clean, open shapes with two-tone outlines.' },
  {
    id: 'mono',
    label: 'Mono · Sculpted',
    description: 'Single-colour silhouettes with carved-out details.',
  },
  { id: 'pastel', label: 'Pastel · Soft', description: 'Gentle colour layers with clear dark details.' },
  {
    id: 'contrast',
    label: 'Contrast · Bold',
    description: 'Strong solid shapes and bright contrasting details.',
  },
  {
    id: 'sticker',
    label: 'Sticker · Pop',
    description: 'Colourful artwork with crisp borders and rounded corners.',
  },
] as const
/**
 * The union of the twelve ids, read from the list itself, so a new entry widens the type without a
 * second edit. It depends on the `as const` above: without it each id would be a plain `string`,
 * and a misspelt style would compile. The entry for the block silhouettes, for example,
 * contributes the literal 'pixel'. Labels and descriptions take no part and may be reworded
 * freely, while changing an id breaks the code that names it. The type is gone at run time, so
 * text from elsewhere must be compared with the list.
 */
export type IconStyle = (typeof ICON_STYLES)[number]['id']
