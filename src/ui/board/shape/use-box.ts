import { type RefObject, useLayoutEffect, useState } from 'react'

/** The inner size of an element in CSS pixels, 0 while it is hidden, and the sharpness of its screen. */
export interface ViewBox {
  readonly width: number
  readonly height: number
  readonly pixelRatio: number
}

export function useBox(element: RefObject<HTMLElement | null>): ViewBox {
  const [box, setBox] = useState<ViewBox>({ width: 0, height: 0, pixelRatio: 1 })

  useLayoutEffect(() => {
    const view = element.current!
    const measure = () => {
      // Unlike getBoundingClientRect this knows fractions and is blind to the transforms of a moving page.
      const { width, height } = getComputedStyle(view)
      const next = {
        width: Number.parseFloat(width) || 0,
        height: Number.parseFloat(height) || 0,
        pixelRatio: devicePixelRatio,
      }
      setBox((box) => (JSON.stringify(box) === JSON.stringify(next) ? box : next))
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(view)
    // Zooming a page by keyboard resizes the window; so does moving it to a sharper screen. Where the device was turned
    // the page has yet to arrange itself anew: what is observed afresh is measured once it has.
    const measureAgain = () => {
      observer.unobserve(view)
      observer.observe(view)
    }
    addEventListener('resize', measureAgain)
    return () => {
      observer.disconnect()
      removeEventListener('resize', measureAgain)
    }
  }, [element])

  return box
}
