import { type ReactNode, useEffect, useState } from 'react'
import { useService } from '#ui/services.ts'
import { classNames } from './class-names.ts'
import { remoteImageCacheProvider } from './remote-image-cache.ts'

export interface RemoteImageProps {
  /** An address of the backend, or the path of a file that comes with the app. */
  src: string
  alt?: string
  /** Shown when there is no picture to be had. */
  fallback?: ReactNode
  className?: string
  'data-key'?: string
}

/** A picture that fills its place; those of the backend stay on the device. Give it `key={src}` where `src` changes. */
export function RemoteImage({ src, alt = '', fallback = null, className, ...rest }: RemoteImageProps) {
  const cache = useService(remoteImageCacheProvider)
  const remote = /^https?:/.test(src)
  const bundled = src.startsWith('assets/') ? `/${src}` : src
  const [shown, setShown] = useState(remote ? undefined : bundled)
  const [failed, setFailed] = useState(false)

  useEffect(() => {
    if (!remote) return
    let address: string | undefined
    let gone = false
    cache.fileFor(src).then(
      (image) => {
        if (gone) return
        address = URL.createObjectURL(image)
        setShown(address)
      },
      // Another host may forbid reading its pictures and yet let them be shown.
      (error) => !gone && (error instanceof TypeError ? setShown(src) : setFailed(true)),
    )
    return () => {
      gone = true
      if (address) URL.revokeObjectURL(address)
    }
  }, [cache, remote, src])

  if (failed) return fallback
  if (!shown) return <span className={classNames('block size-full bg-surface-mid', className)} />
  return (
    <img
      src={shown}
      alt={alt}
      draggable={false}
      decoding="async"
      className={classNames('block size-full object-cover', className)}
      onError={() => {
        setFailed(true)
        if (remote) void cache.forget(src)
      }}
      {...rest}
    />
  )
}
