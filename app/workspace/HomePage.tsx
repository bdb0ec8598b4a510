import { PageIcon } from '../ui/page/icons/PageIcon'
import { HOME } from './pages'
import { tilesFor } from './tiles'
import type { Viewer } from './workspace'

/** One tile for each main function. */
export function HomePage({ viewer, openPage }: { viewer: Viewer; openPage: (page: string) => void }) {
  return (
    <>
      <h1 className="sr-only">{HOME.title}</h1>
      <div className="launcher">
        {tilesFor(viewer).map(({ id, title, icon, about }) => (
          // As a label the whole tile presses its button, whose name is the title alone.
          <label key={id} className="launcher__tile">
            <button
              type="button"
              aria-label={`Open ${title}`}
              aria-describedby={about && `about-${id}`}
              onClick={() => openPage(id)}
            >
              <span className="launcher__disc" data-main={id === 'pos'}>
                <PageIcon name={icon} size={32} />
              </span>
              {title}
            </button>
            {about && <small id={`about-${id}`}>{about}</small>}
          </label>
        ))}
      </div>
    </>
  )
}
