import { defaultRegionEndpoints } from '#core/net/endpoints.ts'
import { parseUrl } from '#core/net/hosts.ts'
import { resolveMediaUrl } from '#core/net/media-url.ts'
import { resolveWebOrigin } from '#core/net/web-origin.ts'
import type { Navigation } from '#ui/navigation.ts'
import { lessonRoute } from './data/learn-repository.ts'

const play = '/learn/play/'

/** The website has the player's language in front: "/zh-CN/quiz". */
function pathIn(link: string): string {
  const parts = link.split('/').filter(Boolean)
  return `/${(/^[a-z]{2}(-[A-Z]{2})?$/.test(parts[0] ?? '') ? parts.slice(1) : parts).join('/')}`
}

function lessonIn(path: string): string | undefined {
  const slug = path.startsWith(play) ? path.slice(play.length) : ''
  try {
    return slug && !slug.includes('/') ? decodeURIComponent(slug) : undefined
  } catch {
    return undefined
  }
}

function listOf(query: URLSearchParams): string {
  const isReviewed = ['1', 'true'].includes(query.get('reviewedOnly') ?? '')
  const filters = {
    difficulty: query.get('difficulty'),
    knowledgeTag: query.get('knowledgeTag'),
    reviewedOnly: isReviewed && 'true',
    sessionTitle: query.get('levelLabel') ?? query.get('tagLabel') ?? query.get('sessionTitle'),
  }
  const pairs = Object.entries(filters).flatMap(([name, value]) =>
    value ? [`${name}=${encodeURIComponent(value)}`] : [],
  )
  return ['/problems/list', pairs.join('&')].filter(Boolean).join('?')
}

/** The page of the app that a link of a lesson means; undefined where there is none. */
export function pageOfLessonLink(link: string, webOrigin: string): string | undefined {
  const address = parseUrl(link.trim(), webOrigin) ? resolveMediaUrl(link, webOrigin) : undefined
  if (!address) return undefined
  const { pathname, searchParams } = new URL(address)
  const path = pathIn(pathname)
  if (path.includes('/quiz') || path.includes('/exams')) return '/quiz'
  const slug = lessonIn(path)
  if (slug) return lessonRoute('play', slug)
  return path.includes('/problems/session') || path.endsWith('/problems') ? listOf(searchParams) : undefined
}

/** Opens what a lesson links to. Where nobody knows the way, there are always problems to solve. */
export function openLessonLink({ push, go }: Pick<Navigation, 'push' | 'go'>, link: string): void {
  const page = pageOfLessonLink(link, resolveWebOrigin(defaultRegionEndpoints.apiOrigin))
  if (page) push(page)
  else go('/problems')
}
