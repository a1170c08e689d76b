// A fast board, and quick games to the end that know atari.
#pragma once
#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <cstring>

static const int WIDTH = 21, POINTS = WIDTH * WIDTH;  // a border of one point round 19 lines
static const int STEPS[4] = {1, -1, WIDTH, -WIDTH}, CORNERS[4] = {WIDTH + 1, WIDTH - 1, -WIDTH + 1, -WIDTH - 1};
static const int EMPTY = 0, BLACK = 1, WHITE = 2, EDGE = 3;

struct Chance {
  uint64_t state;
  explicit Chance(uint64_t seed) : state(seed * 2654435761u + 88172645463325252ull) {
    for (int i = 0; i < 8; i++) next();
  }
  uint32_t next() {
    state ^= state << 13;
    state ^= state >> 7;
    state ^= state << 17;
    return state >> 20;
  }
  int below(int limit) { return ((uint64_t)next() * limit) >> 32; }
};

// Chains are rings, with their liberties as count, sum and squares, one for each stone that touches them.
struct Board {
  uint8_t stones[POINTS];
  int16_t chain[POINTS], next[POINTS], empty[POINTS], index[POINTS];
  int empty_count, ko, taken, count[POINTS], sum[POINTS], squares[POINTS];

  void clear(int size = 19) {
    memset(stones, EDGE, POINTS);
    empty_count = ko = 0;
    for (int y = 1; y <= size; y++)
      for (int x = 1; x <= size; x++) add_empty(y * WIDTH + x);
  }
  void add_empty(int point) {
    stones[point] = EMPTY;
    index[point] = empty_count;
    empty[empty_count++] = point;
  }
  void drop_empty(int point) {
    int last = empty[--empty_count];
    empty[index[point]] = last;
    index[last] = index[point];
  }
  bool in_atari(int stone) const {
    int c = chain[stone];
    return (int64_t)count[c] * squares[c] == (int64_t)sum[c] * sum[c];
  }
  int last_liberty(int stone) const { return sum[chain[stone]] / count[chain[stone]]; }
  void add_liberty(int c, int point) {
    count[c]++;
    sum[c] += point;
    squares[c] += point * point;
  }
  void drop_liberty(int c, int point) {
    count[c]--;
    sum[c] -= point;
    squares[c] -= point * point;
  }
  void join(int one, int other) {
    int from = chain[one], into = chain[other], at = from;
    do {
      chain[at] = into;
      at = next[at];
    } while (at != from);
    std::swap(next[from], next[into]);
    count[into] += count[from];
    sum[into] += sum[from];
    squares[into] += squares[from];
  }
  void remove(int first) {
    int at = first;
    do {
      add_empty(at);
      taken++;
      for (int step : STEPS) {
        int stone = stones[at + step];
        if (stone == BLACK || stone == WHITE) add_liberty(chain[at + step], at);
      }
      at = next[at];
    } while (at != first);
  }
  bool is_legal(int point, int colour) const {
    if (stones[point] || point == ko) return false;
    for (int step : STEPS) {
      int stone = stones[point + step];
      if (stone == EMPTY || (stone != EDGE && (stone == colour) != in_atari(point + step))) return true;
    }
    return false;
  }
  void play(int point, int colour) {
    bool into_eye = true;
    for (int step : STEPS) into_eye = into_eye && (stones[point + step] == 3 - colour || stones[point + step] == EDGE);
    taken = ko = 0;
    drop_empty(point);
    stones[point] = colour;
    chain[point] = next[point] = point;
    count[point] = sum[point] = squares[point] = 0;
    for (int step : STEPS) {
      int stone = stones[point + step];
      if (stone == EMPTY)
        add_liberty(point, point + step);
      else if (stone != EDGE)
        drop_liberty(chain[point + step], point);
    }
    for (int step : STEPS)
      if (stones[point + step] == colour && chain[point + step] != chain[point]) join(point + step, point);
    int where = 0;
    for (int step : STEPS)
      if (stones[point + step] == 3 - colour && !count[chain[point + step]]) {
        remove(point + step);
        where = point + step;
      }
    if (taken == 1 && into_eye) ko = where;
    if (!count[chain[point]]) remove(point);
  }
  void pass() { ko = 0; }

  int liberties(int stone, int enough) const {
    int found[8], known = 0, at = stone;
    do {
      for (int step : STEPS) {
        int point = at + step;
        if (stones[point] || std::find(found, found + known, point) != found + known) continue;
        found[known++] = point;
        if (known == enough) return known;
      }
      at = next[at];
    } while (at != stone);
    return known;
  }
  bool is_eye(int point, int colour) const {
    for (int step : STEPS)
      if (stones[point + step] != colour && stones[point + step] != EDGE) return false;
    int enemies = 0, edge = 0;
    for (int step : CORNERS) {
      enemies += stones[point + step] == 3 - colour;
      edge |= stones[point + step] == EDGE;
    }
    return enemies + edge < 2;
  }
  // Whether a stone there would stand in a chain with a single liberty and take nothing; `size` is that chain's.
  bool is_self_atari(int point, int colour, int& size) const {
    int only = 0;
    size = 1;
    for (int step : STEPS) {
      int near = point + step, stone = stones[near], found = near;
      if (stone == EDGE) continue;
      if (stone != EMPTY) {
        bool atari = in_atari(near);
        if (stone != colour && atari) return false;
        if (stone != colour) continue;
        int at = near;
        do {
          size++;
          for (int side : STEPS)
            if (!stones[at + side] && at + side != point) found = at + side;
          at = next[at];
        } while (at != near);
        if (atari) continue;
        if (liberties(near, 3) > 2) return false;
      }
      if (only && only != found) return false;
      only = found;
    }
    return true;
  }
};

// Saves or takes what the last move has left in atari.
static int urgent_move(const Board& board, int colour, int last, Chance& chance) {
  if (!last || !board.stones[last]) return 0;
  int moves[8], count = 0, size;
  auto add = [&](int point) {
    if (count < 8 && board.is_legal(point, colour)) moves[count++] = point;
  };
  if (board.in_atari(last)) add(board.last_liberty(last));
  for (int step : STEPS) {
    int stone = last + step;
    if (board.stones[stone] != colour || !board.in_atari(stone)) continue;
    int escape = board.last_liberty(stone);
    if (!board.is_self_atari(escape, colour, size)) add(escape);
    int at = stone;
    do {
      for (int side : STEPS)
        if (board.stones[at + side] == 3 - colour && board.in_atari(at + side)) add(board.last_liberty(at + side));
      at = board.next[at];
    } while (at != stone);
  }
  return count ? moves[chance.below(count)] : 0;
}

static int any_move(const Board& board, int colour, Chance& chance) {
  int start = board.empty_count ? chance.below(board.empty_count) : 0, size;
  for (int i = 0; i < board.empty_count; i++) {
    int point = board.empty[(start + i) % board.empty_count];
    if (board.is_eye(point, colour) || !board.is_legal(point, colour)) continue;
    if (board.is_self_atari(point, colour, size) && (size > 5 || (size > 1 && chance.below(4)))) continue;
    return point;
  }
  return 0;
}

// Plays to the end. `first` notes who comes to each point first.
static void play_out(Board& board, int colour, Chance& chance, int last = 0, uint8_t* first = nullptr) {
  for (int turn = 0, passes = 0; turn < 600 && passes < 2; turn++, colour = 3 - colour) {
    int point = chance.below(8) ? urgent_move(board, colour, last, chance) : 0;
    if (!point) point = any_move(board, colour, chance);
    if (point) {
      board.play(point, colour);
      if (first && !first[point]) first[point] = colour;
      passes = 0;
    } else {
      board.pass();
      passes++;
    }
    last = point;
  }
}

// Who holds a point at the end of a play-out: 1 black, -1 white.
static int holder(const Board& board, int point) {
  int stone = board.stones[point], black = 0, white = 0;
  if (stone == EMPTY) {
    for (int step : STEPS) {
      black += board.stones[point + step] == BLACK;
      white += board.stones[point + step] == WHITE;
    }
    stone = black && !white ? BLACK : white && !black ? WHITE : EMPTY;
  }
  return stone == BLACK ? 1 : stone == WHITE ? -1 : 0;
}

// Adds up who holds each point of 19 by 19 at the end of some play-outs.
static void count_holders(const Board& board, int size, int from, int to, Chance& chance, int* sums) {
  for (int i = from; i < to; i++) {
    Board end = board;
    end.pass();
    play_out(end, i % 2 ? BLACK : WHITE, chance);
    for (int y = 0; y < size; y++)
      for (int x = 0; x < size; x++) sums[y * 19 + x] += holder(end, (y + 1) * WIDTH + x + 1);
  }
}
