import { PageIcon } from '../ui/page/icons/PageIcon'
import { tilesFor } from './tiles'
import type { Viewer } from './workspace'

/** One tile for each main function. */
export function HomePage({ viewer, openPage }: { viewer: Viewer; openPage: (page: string) => void }) {
  return (
    <div className="launcher">
      {tilesFor(viewer).map(({ id, title, icon, about }) => (
        <button
          key={id}
          type="button"
          className="launcher__tile"
          aria-label={`Open ${title}`}
          onClick={() => openPage(id)}
        >
          <span className="launcher__disc" data-main={id === 'pos'}>
            <PageIcon name={icon} size={32} />
          </span>
          <span>
            {title}
            {about && <small>{about}</small>}
          </span>
        </button>
      ))}
    </div>
  )
}
