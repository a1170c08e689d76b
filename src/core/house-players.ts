/** One of the server's own players: there is always somebody to play with. */
export interface HousePlayer {
  readonly id: string
  readonly rank: string
  readonly name: string
}

/** All of them, the weakest first: each has the picture of its place in the list. */
export const housePlayers: readonly HousePlayer[] = [
  { id: '0000000000KDM3F0YPTJ4JZ9ZE', rank: '30k', name: 'Pebble' },
  { id: '0000000000SVKN06CP804JVY83', rank: '29k', name: 'Pico' },
  { id: '0000000000MHRGBK6A6Q3F0M2P', rank: '28k', name: 'Lulu' },
  { id: '0000000000QFQHSM3X9QJT9YZG', rank: '27k', name: 'Tomo' },
  { id: '0000000000TCGMKYS2C1FWBRY7', rank: '26k', name: 'Nibs' },
  { id: '0000000000H0GM7A1PZ5KT4YT1', rank: '25k', name: 'Rosa' },
  { id: '000000000051RT6RFHDBG4QHC7', rank: '24k', name: 'Bruno' },
  { id: '000000000077YZ2R3BDMJ3JA7F', rank: '23k', name: 'Nuri' },
  { id: '00000000006Y70481BTHWHEM25', rank: '22k', name: 'Amina' },
  { id: '00000000008HE77R0P2G0MZTWW', rank: '21k', name: 'Finn' },
  { id: '0000000000GS259QY0F58JV8YF', rank: '20k', name: 'Anders' },
  { id: '00000000002Q915MFJ0DARKZJC', rank: '19k', name: 'Yuki' },
  { id: '0000000000K8AE92VQG9T1YRY8', rank: '18k', name: 'Samir' },
  { id: '0000000000505MQPDCAGJ54MZ9', rank: '17k', name: 'Clemens' },
  { id: '0000000000RPPTRV1HT2C69RCA', rank: '16k', name: 'Hedda' },
  { id: '0000000000EJM0CK5YREBDRH7G', rank: '15k', name: 'Kofi' },
  { id: '00000000001NCCKY9TZY5JR1QM', rank: '14k', name: 'Inga' },
  { id: '00000000004SA4Y1SCSBQ14WQQ', rank: '13k', name: 'Zaza' },
  { id: '0000000000HARTQD6ABM42AT4P', rank: '12k', name: 'Marisol' },
  { id: '0000000000HE1HGD9KFMX0MPHC', rank: '11k', name: 'Rusk' },
  { id: '0000000000JJPFPJG6608FTPG3', rank: '10k', name: 'Emil' },
  { id: '00000000000C4HAX4ACJ0ZMZMH', rank: '9k', name: 'Leila' },
  { id: '00000000003RZXT82CF4EN5JCA', rank: '8k', name: 'Nilo' },
  { id: '000000000092908NW9H1DERSA1', rank: '7k', name: 'Marga' },
  { id: '0000000000H8EA02VQDTP93CV0', rank: '6k', name: 'Borka' },
  { id: '0000000000CSXCD6XKA1Z4TGNN', rank: '5k', name: 'Kalea' },
  { id: '0000000000Y3TE5CQPPF23C7BK', rank: '4k', name: 'Tenzo' },
  { id: '0000000000C78JN6ZZJ4ERH3PM', rank: '3k', name: 'Odile' },
  { id: '0000000000RRZCMWJZFDHMC9YC', rank: '2k', name: 'Rurik' },
  { id: '00000000008AXYM7AR00FQ7503', rank: '1k', name: 'Tsuru' },
  { id: '00000000008GGG9A29D8FGCD4E', rank: '1d', name: 'Hana' },
  { id: '0000000000AVD7A977QQK6ZE7C', rank: '2d', name: 'Sekou' },
  { id: '0000000000M9VZC5ZVWF6JDSS9', rank: '3d', name: 'Minna' },
  { id: '0000000000C5TFWHFQ4PZANPGH', rank: '4d', name: 'Isamu' },
  { id: '0000000000TQJDXE06FD426AKJ', rank: '5d', name: 'Nana Efua' },
]

const pictures = new Map(
  housePlayers.map(({ id }, index) => [
    id,
    `assets/rank_assessment/robots/robot-avatar-${String(index + 1).padStart(3, '0')}.png`,
  ]),
)

/** The picture that the app brings for one of the server's players; undefined for everybody else. */
export const robotAvatarAsset = (userId: string | undefined): string | undefined => pictures.get(userId?.trim() ?? '')
