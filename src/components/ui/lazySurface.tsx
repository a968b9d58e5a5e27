import { type ComponentType, type ReactNode, useEffect, useState } from 'react'
import { Spinner } from './Spinner.tsx'

export type LazySurface<Props> = ComponentType<Props> & {
  /** Fetches its script ahead of the first opening. */
  load: () => Promise<unknown>
}

/**
 * A surface whose script, texts included, comes when it is first shown. React's own `lazy` is not used for it: it keeps
 * a fallback on show for 300 ms, also when the script is there after ten. `waiting` stands in its place until then: null
 * for something small.
 */
export function lazySurface<Props extends object = object>(
  fetchScript: () => Promise<ComponentType<Props>>,
  waiting: ReactNode = <Waiting />,
): LazySurface<Props> {
  let loaded: ComponentType<Props> | undefined
  const load = async () => {
    loaded ??= await fetchScript()
    return loaded
  }

  // biome-ignore lint/correctness/noComponentHookFactories: called once a surface, while its module is loaded
  function Surface(props: Props) {
    const [Loaded, setLoaded] = useState(() => loaded)
    useEffect(() => {
      if (Loaded) return
      const fail = (error: unknown) =>
        // Thrown while drawing, where the error boundary hears it. "Try again" mounts the surface anew.
        setLoaded(() => {
          throw error
        })
      load().then((component) => setLoaded(() => component), fail)
    }, [Loaded])
    return Loaded ? <Loaded {...props} /> : waiting
  }
  return Object.assign(Surface, { load })
}

/** The ring of what is still coming. It shows only when that takes a moment. */
export function Waiting() {
  return (
    <div className="surface-loading">
      <Spinner size={18} />
    </div>
  )
}
