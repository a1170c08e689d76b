import { Refusal } from '../refusal.ts'

const closed = () => {
  throw new Refusal('MATCHING_CLOSED', 'Nobody can be matched yet', { httpStatus: 503 })
}

export const queries = {
  myMatchTicket: closed,
  activeCrossRegionGame: () => null,
  gameExperienceCapabilities: () => ({
    revision: '1',
    startExperience: true,
    handicap: false,
    timeline: false,
    presetChat: false,
    share: false,
    poster: false,
    postGameBenefit: false,
  }),
}

export const mutations = { enqueueMatch: closed, cancelMatch: closed }
