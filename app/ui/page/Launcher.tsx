import './launcher.css'
import type { PageIconName } from './icons/glyphs'
import { PageIcon } from './icons/PageIcon'

export interface LauncherTile {
  id: string
  title: string
  icon: PageIconName
  /** What it is for; shown while there are few tiles. */
  about?: string
  /** How many things wait behind it, and what they are: 3 "past due". */
  badge?: { count: number; says: string }
}

interface LauncherProps<Tile> {
  tiles: readonly Tile[]
  /** The one that people come for. */
  mainId?: string
  onOpen: (tile: Tile) => void
}

export function Launcher<Tile extends LauncherTile>({ tiles, mainId, onOpen }: LauncherProps<Tile>) {
  return (
    <div className="launcher">
      {tiles.map(tile => {
        const { id, title, icon, about, badge } = tile
        return (
          // As a label the whole tile presses its button, whose name is the title alone.
          <label key={id} className="launcher__tile">
            <button
              type="button"
              aria-label={badge?.count ? `Open ${title}, ${badge.count} ${badge.says}` : `Open ${title}`}
              aria-describedby={about && `about-${id}`}
              onClick={() => onOpen(tile)}
            >
              <span
                className="launcher__disc"
                data-main={id === mainId}
                data-badge={badge?.count ? (badge.count > 99 ? '99+' : badge.count) : undefined}
              >
                <PageIcon name={icon} size={32} />
              </span>
              {title}
            </button>
            {about && <small id={`about-${id}`}>{about}</small>}
          </label>
        )
      })}
    </div>
  )
}
