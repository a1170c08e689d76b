// Who owned each point at the end of a game, by play-outs. Of counted games they are kept only where their sum meets
// the recorded margin; of games that were given up, where they say clearly that the winner has won.
#include "playouts.h"

static const int PASS = 361, UNCLEAR = 2;

static bool replay(Board& board, const uint16_t* moves, int count) {
  board.clear();
  for (int i = 0; i < count; i++) {
    int colour = i % 2 ? WHITE : BLACK, point = (moves[i] / 19 + 1) * WIDTH + moves[i] % 19 + 1;
    if (moves[i] == PASS)
      board.pass();
    else if (!board.is_legal(point, colour))
      return false;
    else
      board.play(point, colour);
  }
  return true;
}

extern "C" void owners(const uint16_t* moves, const int64_t* start, const uint16_t* length, const int16_t* result,
                       int64_t games, int playouts, int8_t* out, uint8_t* known) {
  Chance chance(1);
  for (int64_t game = 0; game < games; game++) {
    bool counted = result[2 * game + 1] != 0;
    int winner = result[2 * game], doubled = winner * result[2 * game + 1] + 13;  // black's lead on the board
    Board board;
    known[game] = 0;
    if ((!counted && length[game] <= 60) || !replay(board, moves + start[game], length[game])) continue;
    int sums[361] = {0}, lead = 0, unclear = 0;
    count_holders(board, 19, 0, playouts, chance, sums);
    int8_t* owner = out + game * 361;
    for (int point = 0; point < 361; point++) {
      bool doubtful = abs(sums[point]) * 4 < playouts * 3;
      owner[point] = sums[point] * 4 > playouts ? 1 : sums[point] * 4 < -playouts ? -1 : 0;
      lead += owner[point];
      unclear += doubtful;
      if (doubtful && !counted) owner[point] = UNCLEAR;
    }
    known[game] =
        counted ? abs(2 * lead - doubled) <= 4 && unclear < 45 : winner * (2 * lead - 13) > 8 && unclear < 230;
  }
}
