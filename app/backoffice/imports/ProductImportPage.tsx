/*
 * Shows the product import page, either as the file library beside the catalogue list or as the
 * editor for one request. ProductImportPage lets nobody past without a user, a business and a
 * branch, then hands over to ImportPage. There a single request state decides the view: the two
 * lists set it through onOpen, and finish or cancel clears it. Catalogue, rows and files are held
 * in ImportPage itself, so they outlive the opening and closing of an editor.
 */
import { lazy, Suspense, useEffect, useState } from 'react'
import { useAuth } from '../../auth/session'
import { LoadingArea } from '../../ui/controls/Spinner'
import { Message } from '../../ui/form/Message'
import { usePage } from '../../ui/page/usePage'
import { useProductRights } from '../catalogue/useProductRights'
import { ImportItemFrame } from './card/ImportItemFrame'
import { useKeptPlace } from './card/useKeptPlace'
import type { Importer, PageRequest } from './editor/request'
import { CatalogList } from './page/CatalogList'
import { FileLibrary } from './page/FileLibrary'
import { destinationLabelOf, useCatalog } from './page/useCatalog'
import { useCatalogFiles } from './page/useCatalogFiles'
import { useCatalogRows } from './page/useCatalogRows'

/**
 * React's lazy expects a default export, so the named one is wrapped. The editors are fetched when
 * first rendered, not with the page.
 */
const AllLoadLists = lazy(async () => ({
  default: (await import('./editor/AllLoadLists')).AllLoadLists,
}))

const Workspace = lazy(async () => ({
  default: (await import('./editor/ProductLoadListWorkspace')).ProductLoadListWorkspace,
}))

/** The load lists of every business within reach. What is imported goes to the branch named in the header. */
export function ProductImportPage() {
  const { user, loading } = useAuth()
  if (!user) return loading ? <LoadingArea /> : <Message isFault>Sign in to import products.</Message>
  const { id, business_id, branch_id } = user
  // Past this check both ids are known to be set. Spreading them over the user below gives
  // ImportPage an Importer without empty ids.
  if (!business_id || !branch_id) return <Message isFault>Select a business and branch first.</Message>
  // Nothing that was read, opened or begun for one destination is of use for another.
  return <ImportPage key={`${id}:${business_id}:${branch_id}`} user={{ ...user, business_id, branch_id }} />
}

function ImportPage({ user }: { user: Importer }) {
  // Null means that the lists are on show; any other value replaces them with an editor.
  const [request, setRequest] = useState<PageRequest | null>(null)
  const catalog = useCatalog(user)
  const list = useCatalogRows(user, catalog, Boolean(request))
  const files = useCatalogFiles()
  const { areKnown, canAddProducts } = useProductRights()
  // He looks things up here, and is offered nothing that the server would refuse him.
  const isReader = areKnown && !canAddProducts
  // Unlike finish, this returns to the lists without refreshing the rows.
  const cancel = () => setRequest(null)
  // Fetches the workbook code ahead of need, once per mount. If it cannot be loaded the page goes
  // on working, and the failure is only logged.
  useEffect(() => {
    import('./workbook/workbookJobs').then(jobs => jobs.prepareReading(), console.warn)
  }, [])
  useKeptPlace(!request)
  // The back control runs finish, so going back refreshes the rows as well. finish can be named
  // before its place because function declarations are hoisted.
  usePage(request && { title: 'Import Products', back: { label: 'Back to load lists', go: finish } })

  function finish() {
    setRequest(null)
    list.refresh()
  }

  const destinationLabel = destinationLabelOf(user, catalog)
  // This kind has to be dealt with first, because every other request goes to the Workspace below.
  if (request?.kind === 'all') {
    return (
      <Suspense fallback={<LoadingArea />}>
        <AllLoadLists {...{ user, catalog, destinationLabel }} onDone={finish} />
      </Suspense>
    )
  }
  if (request) {
    // While the editor's code loads, an import already shows the chosen card: ImportItemFrame
    // without children puts a loading area beside it. Cancel works during the wait too.
    const waiting =
      request.kind === 'import' ? (
        <ImportItemFrame source={request.card} onCancel={cancel} />
      ) : (
        <LoadingArea />
      )
    return (
      <Suspense fallback={waiting}>
        <Workspace {...{ user, request, destinationLabel }} onDone={finish} onCancel={cancel} />
      </Suspense>
    )
  }
  return (
    <section
      aria-label="Import products"
      className="grid grid-cols-1 items-start gap-space wide:grid-cols-[20rem_minmax(0,1fr)]"
    >
      <FileLibrary {...{ user, catalog, list, files, isReader }} onOpen={setRequest} />
      <CatalogList {...{ user, catalog, list, files, isReader }} onOpen={setRequest} />
    </section>
  )
}
