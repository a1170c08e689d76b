import { provider } from '../container.ts'

/** Metres per second squared, gravity included: a device that lies on its back reads about 9.8 on z. */
export interface Acceleration {
  readonly x: number
  readonly y: number
  readonly z: number
}

export interface Accelerometer {
  /** Listens to the device's movement; returns what ends the listening. A device without a sensor tells nothing. */
  listen(listener: (acceleration: Acceleration) => void): () => void
}

/** iPhones keep silent: they would ask the person first, and nothing here is worth a question. */
const browserAccelerometer: Accelerometer = {
  listen(listener) {
    const tell = ({ accelerationIncludingGravity: read }: DeviceMotionEvent) => {
      if (read && read.x !== null && read.y !== null && read.z !== null) listener({ x: read.x, y: read.y, z: read.z })
    }
    window.addEventListener('devicemotion', tell)
    return () => window.removeEventListener('devicemotion', tell)
  },
}

export const accelerometerProvider = provider<Accelerometer>(() => browserAccelerometer)
