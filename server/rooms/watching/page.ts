import { html, refuseStrangers, sendPage } from '../../http/neighbours.ts'
import type { Page } from '../../http/server.ts'
import type { Region } from '../../region.ts'
import { watchToken } from './watching.ts'

interface OpenGame {
  readonly id: string
  readonly names: string
}

/** "/dev/games" of a development server has a link to each game that is played, for whoever wants to watch. */
export const gamesPage =
  (region: Region): Page =>
  async (request, response, { pathname }) => {
    if (pathname !== '/dev/games') return false
    refuseStrangers(request)
    const games = await region.database.query<OpenGame>(
      `select rooms.id, string_agg(coalesce(display_name, '-'), ' – ') as names
       from rooms join room_seats on room_id = rooms.id join players on players.id = player_id
       where rooms.closed_at is null group by rooms.id having count(*) = 2 order by played_at desc limit 100`,
    )
    const articles = games.map(({ id, names }) => {
      const link = `/watch/${id}?token=${watchToken(region, id)}&r=${region.id}`
      return `<article><h2><a href="${html(link)}">${html(names)}</a></h2><p>${id}</p></article>`
    })
    sendPage(response, 'Games', articles)
    return true
  }
