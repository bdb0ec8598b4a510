/** A `ref` for what appears far from the button that caused it. */
export const bringIntoSight = (element: HTMLElement | null) =>
  void element?.scrollIntoView({ block: 'nearest' })
