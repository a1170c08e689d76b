const moves = 'gc dd cb fg gf ff hf fd fc ec eb cc dc db ed ee gd fb gb ea fa ga hb gg gh hg hh fh eh eg dg dh'.split(
  ' ',
)

/** A record on nine lines. Black, who has just begun, resigns. */
export const beginnersGame = `(;SZ[9]KM[7.5]RE[W+R]${moves.map((move, index) => `;${'BW'[index % 2]}[${move}]`).join('')})`
