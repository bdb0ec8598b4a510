/*
 * Offers recently used working places as cards, followed by one "Add New" card. The hook reads the
 * places and the component draws them. A press reports the place, or null for "Add New"; the
 * caller keeps the choice and shows the text field that null calls for.
 */
import { getRecentWorkingPlaces } from '../../../data/timecards/timecards'
import { useLive } from '../../../storage/live/useLive'
import { Icon } from '../../../ui/controls/Icon'
import { pin, plus } from '../../../ui/controls/icons'
import { placeColor } from '../../staff/ownColors'

export const LONGEST_PLACE = 100

/** Read once: the cards must not change places under a finger. Undefined while they are being read. */
export function useRecentPlaces(): string[] | undefined {
  const { data, error } = useLive([], getRecentWorkingPlaces)
  // A failed read gives an empty list. Undefined would be taken as still loading, and
  // WorkingPlaceDialog would go on showing its loading area.
  return error ? [] : data
}

interface PlaceCardsProps {
  places: readonly string[]
  /** Null: "Add New". */
  chosen: string | null | undefined
  onChoose: (place: string | null) => void
}

/**
 * An undefined `chosen` marks no card, because null, which stands for "Add New", is not strictly
 * equal to it. Each place is also its card's key, so `places` must not hold duplicates.
 */
export function PlaceCards({ places, chosen, onChoose }: PlaceCardsProps) {
  return (
    <div className="grid grid-cols-[repeat(auto-fill,minmax(150px,1fr))] gap-2">
      {[...places, null].map((place, position) => (
        <button
          key={place ?? ''}
          type="button"
          aria-pressed={place === chosen}
          className="flex min-h-14 items-center gap-2 rounded-control border border-line px-3 py-2 text-left text-ink aria-pressed:bg-accent-light aria-pressed:font-semibold"
          style={{ borderColor: place ? placeColor(place) : undefined }}
          onClick={() => onChoose(place)}
        >
          <Icon of={place ? pin : plus} />
          <span className="grid min-w-0">
            <span className="line-clamp-2 wrap-anywhere leading-tight">{place ?? 'Add New'}</span>
            {place && position === 0 && <span className="font-normal text-muted text-xs">Most Recent</span>}
          </span>
        </button>
      ))}
    </div>
  )
}
