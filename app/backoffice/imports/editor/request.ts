import type { CatalogFile } from '../../../../common/imports/catalog'
import type { SessionUser } from '../../../auth/types'
import type { CardFacts } from '../card/LoadListCard'

/** Somebody whose business and branch receive what is imported. */
export type Importer = SessionUser & { business_id: number; branch_id: number }

/** What takes the place of the import page: a workspace with one task, or all files at once. */
export type PageRequest = WorkspaceRequest | { kind: 'all' }

/** What one workspace is for. */
export type WorkspaceRequest =
  | { kind: 'upload'; file?: undefined }
  | { kind: 'settings'; file: CatalogFile }
  | { kind: 'import'; file: CatalogFile; card: CardFacts }
