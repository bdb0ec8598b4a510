import {
  type ReactNode,
  type RefObject,
  startTransition,
  useEffect,
  useLayoutEffect,
  useRef,
  useState,
} from 'react'
import { placeOfReturn } from '../controls/useScrollPlace'

// Whoever comes back to the list may have scrolled past hundreds of cards. Only those on his screen are drawn again at
// once. Each of the others keeps the room that it had, so that the page stands where it stood.

const DRAW_AHEAD = '600px 0px'

interface Room {
  /** From the top of the page. */
  top: number
  height: number
  gridRow: string
}

/** By the keys of the groups, from leaving the list until it stands again. */
const rooms = new Map<string, Room>()

/** Notes the rooms when the list is left. Each card in `grid` is that of one key, in their order. */
export function useRoomsOfCards(grid: RefObject<HTMLElement | null>, keys: readonly string[]): void {
  const drawn = useRef(keys)
  useLayoutEffect(() => {
    drawn.current = keys
  })
  useLayoutEffect(() => {
    const cards = grid.current
    rooms.clear()
    return () => {
      for (const [at, card] of [...(cards?.querySelectorAll(':scope > [data-card]') ?? [])].entries()) {
        const { top, height } = card.getBoundingClientRect()
        const isOpenGroup = card.nextElementSibling?.matches(':not([data-card])')
        const { gridRow } = getComputedStyle(card)
        if (!isOpenGroup) rooms.set(drawn.current[at] ?? '', { top: top + scrollY, height, gridRow })
      }
    }
  }, [grid])
}

function roomOffScreen(key: string): Room | undefined {
  const room = rooms.get(key)
  const top = (room?.top ?? 0) - placeOfReturn()
  return room && (top > innerHeight || top + room.height < 0) ? room : undefined
}

/** Draws the card of a group, or keeps its room until it comes near. */
export function FarCard({ name, children }: { name: string; children: ReactNode }) {
  const [room, setRoom] = useState(() => roomOffScreen(name))
  const blank = useRef<HTMLDivElement>(null)
  useEffect(() => {
    if (!blank.current) return
    const observer = new IntersectionObserver(
      seen => {
        if (!seen.some(entry => entry.isIntersecting)) return
        observer.disconnect()
        startTransition(() => setRoom(undefined))
      },
      { rootMargin: DRAW_AHEAD },
    )
    observer.observe(blank.current)
    return () => observer.disconnect()
  }, [])
  if (!room) return children
  const { height, gridRow } = room
  return (
    <div ref={blank} data-card className="rounded-card bg-surface" style={{ minHeight: height, gridRow }} />
  )
}
