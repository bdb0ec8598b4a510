/** The folder in which the server keeps each kind of picture. */
export const PICTURE_FOLDERS = {
  product: 'products',
  expense: 'expenses',
  employee: 'employees',
  label: 'barcode-labels',
  bank: 'banks',
  shopfront: 'shopfront',
} as const

export type PictureKind = keyof typeof PICTURE_FOLDERS

/** Where each kind is sent. The picture of a cheque belongs to its bank and has a route there. */
export const UPLOAD_ROUTES = {
  product: '/api/v1/products/upload-image',
  expense: '/api/v1/expenses/upload-image',
  employee: '/api/v1/employees/upload-image',
  label: '/api/v1/barcode/upload-label-image',
} as const

export type UploadKind = keyof typeof UPLOAD_ROUTES

export const uploadPath = (kind: PictureKind, name: string) => `/pos/upload/${PICTURE_FOLDERS[kind]}/${name}`
