/**
 * Picks a colour from a fixed palette by hashing a text, so the same text gives the same colour
 * without storing it. Reordering or resizing a palette changes colours already in use.
 */
const AVATAR_COLORS = [
  ...['#FF6B6B', '#4ECDC4', '#45B7D1', '#96CEB4', '#FFEAA7'],
  ...['#DDA0DD', '#F8B739', '#52B788', '#FF6B9D', '#85C1E2'],
]

const PLACE_COLORS = [
  ...['#FF6B6B', '#4ECDC4', '#45B7D1', '#96CEB4', '#FFEAA7', '#DDA0DD', '#98D8C8', '#F7DC6F', '#BB8FCE'],
  ...['#85C1E2', '#F8B739', '#52B788', '#FF6B9D', '#C44569', '#8E44AD', '#3498DB', '#E74C3C', '#1ABC9C'],
  ...['#F39C12', '#9B59B6', '#2ECC71', '#E67E22', '#34495E', '#16A085', '#27AE60'],
]

function colorOf(text: string, colors: readonly string[]): string | undefined {
  let hash = 0
  // Works out as 31 * hash + code; the shift keeps to 32 bits and can turn negative, hence
  // Math.abs below.
  for (let at = 0; at < text.length; at++) hash = text.charCodeAt(at) + (hash << 5) - hash
  return colors[Math.abs(hash) % colors.length]
}

/** Somebody without a photo has the same colour everywhere, and so has a working place. */
export const avatarColor = (name = '') => colorOf(name, AVATAR_COLORS)
export const placeColor = (place: string) => colorOf(place, PLACE_COLORS)
