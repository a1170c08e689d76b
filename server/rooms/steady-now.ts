import type { Region } from '../region.ts'

/** How far the time of a region is ahead of this process's own count, which nobody sets. */
const leads = new WeakMap<Region, number>()

/** This process's count at some moment, as the time of the region. */
export const regionTime = (region: Region, count: number): number =>
  count + (leads.get(region) ?? performance.timeOrigin)

export function setRegionTime(region: Region, time: number): void {
  leads.set(region, time - performance.now())
}

/**
 * The time in a region's rooms: the same for all processes, and steady. A computer's own may jump, and all running games
 * would be lost on time.
 */
export const steadyNow = (region: Region): number => Math.round(regionTime(region, performance.now()))
