import { type ReactNode, useEffect, useState } from 'react'
import { currentRegionEndpoints } from '#core/net/endpoints.ts'
import { resolveMediaUrl } from '#core/net/media-url.ts'
import { useService } from '#ui/services.ts'
import { classNames } from '../class-names.ts'
import { remoteImageCacheProvider } from './remote-image-cache.ts'

export interface RemoteImageProps {
  /** An address of the backend, which may be its path alone, or "assets/…" for a file that comes with the app. */
  src: string
  alt?: string
  /** Shown when there is no picture to be had. */
  fallback?: ReactNode
  /** Shown until the picture is seen, in place of a grey one. */
  loading?: ReactNode
  /** `false`: pictures of the backend are left to the browser, and not kept on the device. */
  useAppCache?: boolean
  className?: string
  'data-key'?: string
}

/** A picture that fills its place; those of the backend stay on the device. Give it `key={src}` where `src` changes. */
export function RemoteImage({
  src,
  alt = '',
  fallback = null,
  loading,
  useAppCache = true,
  className,
  ...rest
}: RemoteImageProps) {
  const cache = useService(remoteImageCacheProvider)
  const { apiOrigin } = useService(currentRegionEndpoints).value
  const address = /^\/?assets\//.test(src) ? src.replace(/^\/?/, '/') : (resolveMediaUrl(src, apiOrigin) ?? '')
  const remote = useAppCache && /^https?:/.test(address)
  const [shown, setShown] = useState(remote ? undefined : address)
  const [failed, setFailed] = useState(false)
  const [isSeen, setSeen] = useState(false)

  useEffect(() => {
    if (!remote) return
    let local: string | undefined
    let gone = false
    cache.fileFor(address).then(
      (image) => {
        if (gone) return
        local = URL.createObjectURL(image)
        setShown(local)
      },
      // Another host may forbid reading its pictures and yet let them be shown.
      (error) => !gone && (error instanceof TypeError ? setShown(address) : setFailed(true)),
    )
    return () => {
      gone = true
      if (local) URL.revokeObjectURL(local)
    }
  }, [cache, remote, address])

  if (failed) return fallback
  if (!shown) return loading ?? <span aria-busy className={classNames('picture bg-surface-mid', className)} />
  return (
    <>
      {!isSeen && loading}
      <img
        src={shown}
        alt={alt}
        draggable={false}
        decoding="async"
        className={classNames(isSeen || loading === undefined ? 'picture' : 'hidden', className)}
        onLoad={loading === undefined ? undefined : () => setSeen(true)}
        onError={() => {
          setFailed(true)
          if (remote) void cache.forget(address)
        }}
        {...rest}
      />
    </>
  )
}
