import type { z } from 'zod'

/**
 * The rules of a form that the application sends as `Sent`. What a form does not name is dropped unseen, so the compiler
 * asks for every field.
 */
export type FormFields<Sent> = Record<keyof Sent, z.ZodType>
