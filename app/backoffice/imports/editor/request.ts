import type { CatalogFile } from '../../../../common/imports/catalog'
import type { SessionUser } from '../../../auth/types'
import type { CardFacts } from '../card/LoadListCard'

/** Somebody whose business and branch receive what is imported. */
export type Importer = SessionUser & { business_id: number; branch_id: number }

/** The one task for which the page opens the workspace. */
export type WorkspaceRequest =
  | { kind: 'upload'; file?: undefined }
  | { kind: 'settings'; file: CatalogFile }
  | { kind: 'import'; file: CatalogFile; card: CardFacts }
