import { type ComponentType, lazy } from 'react'

/** A page, panel or dialog whose code is fetched when it is first shown. */
export function lazily<Name extends string, Props>(
  load: () => Promise<Record<Name, ComponentType<Props>>>,
  name: Name,
) {
  return lazy(async () => ({ default: (await load())[name] }))
}
