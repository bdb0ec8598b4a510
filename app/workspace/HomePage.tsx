import { Launcher } from '../ui/page/Launcher'
import { HOME } from './pages'
import { tilesFor } from './tiles'
import type { Viewer } from './workspace'

/** One tile for each main function. */
export function HomePage({ viewer, openPage }: { viewer: Viewer; openPage: (page: string) => void }) {
  return (
    <>
      <h1 className="sr-only">{HOME.title}</h1>
      <Launcher tiles={tilesFor(viewer)} mainId="pos" onOpen={({ id }) => openPage(id)} />
    </>
  )
}
