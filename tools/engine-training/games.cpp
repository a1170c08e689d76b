// Games of the network against itself at first sight.
#include "playouts.h"

static const int PASS = 361, UNCLEAR = 2;

struct Game {
  Board board;
  int colour, length;
  uint16_t moves[600];
  void clear() {
    board.clear();
    colour = BLACK;
    length = 0;
  }
  void play(int point) {
    moves[length++] = point ? (point / WIDTH - 1) * 19 + point % WIDTH - 1 : PASS;
    if (point)
      board.play(point, colour);
    else
      board.pass();
    colour = 3 - colour;
  }
};

static Game& at(void* games, int index) { return ((Game*)games)[index]; }

extern "C" {
void* open_games(int count) {
  Game* games = new Game[count];
  for (int i = 0; i < count; i++) games[i].clear();
  return games;
}
void restart(void* games, int index) { at(games, index).clear(); }

int moves_of(void* games, int index, uint16_t* out) {
  Game& game = at(games, index);
  memcpy(out, game.moves, 2 * game.length);
  return game.length;
}

void sensible(void* games, int count, uint8_t* out) {
  memset(out, 0, 361 * count);
  for (int index = 0; index < count; index++, out += 361) {
    const Game& game = at(games, index);
    for (int i = 0; i < game.board.empty_count; i++) {
      int point = game.board.empty[i];
      out[(point / WIDTH - 1) * 19 + point % WIDTH - 1] =
          !game.board.is_eye(point, game.colour) && game.board.is_legal(point, game.colour);
    }
  }
}
void put(void* games, int index, int move) {
  at(games, index).play(move == PASS ? 0 : (move / 19 + 1) * WIDTH + move % 19 + 1);
}

// Who holds each point: 1 black, -1 white, 2 when it is not clear. Gives black's points less white's.
int settle(void* games, int index, int playouts, uint64_t seed, int8_t* owners) {
  Game& game = at(games, index);
  Chance chance(seed);
  int sums[361] = {0}, lead = 0;
  count_holders(game.board, 19, 0, playouts, chance, sums);
  for (int point = 0; point < 361; point++) {
    int sign = sums[point] > 0 ? 1 : sums[point] < 0 ? -1 : 0;
    owners[point] = abs(sums[point]) * 2 < playouts ? UNCLEAR : sign;
    lead += sign;
  }
  return lead;
}

// The same lead; `unsettled` gets the number of points that are not clear.
int count(void* games, int index, int playouts, uint64_t seed, int* unsettled) {
  int8_t owners[361];
  int lead = settle(games, index, playouts, seed, owners);
  *unsettled = std::count(owners, owners + 361, UNCLEAR);
  return lead;
}
}
