import type { CSSProperties } from 'react'

/** `{ accent: 'red' }` becomes `--sf-accent: red`, for the rules of storefront.css. */
export const cssVariables = (values: Record<string, string | number>): CSSProperties =>
  Object.fromEntries(Object.entries(values).map(([name, value]) => [`--sf-${name}`, value]))
