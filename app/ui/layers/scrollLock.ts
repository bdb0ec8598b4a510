interface Lock {
  holders: number
  value: string
  priority: string
}

const locks = new Map<HTMLElement, Lock>()

/** Stops an area from scrolling until the returned function is called; several may hold it at once. */
export function lockScroll(area: HTMLElement): () => void {
  const { style } = area
  const lock = locks.get(area) ?? {
    holders: 0,
    value: style.getPropertyValue('overflow'),
    priority: style.getPropertyPriority('overflow'),
  }
  lock.holders++
  locks.set(area, lock)
  style.setProperty('overflow', 'hidden')
  return () => {
    if (--lock.holders > 0) return
    locks.delete(area)
    if (lock.value) style.setProperty('overflow', lock.value, lock.priority)
    else style.removeProperty('overflow')
  }
}
