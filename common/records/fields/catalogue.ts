/*
 * Types category records, whose optional parent is named by `parent_id` or `parent_local_id`.
 */
import type { Link } from './link'

export interface CatalogueKinds {
  categories: CategoryFields
}

interface CategoryFields extends Link<'parent_id'> {
  category_name: string
  description?: string | null
  is_active?: boolean
}
