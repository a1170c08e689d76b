// Turns records of games into training positions, with the planes of engine/network/planes.ts.
#include <algorithm>
#include <cstdint>
#include <cstring>
#include <vector>
using std::vector;

static const int WIDTH = 21, POINTS = WIDTH * WIDTH;  // a border of one point round 19 lines
static const int STEPS[4] = {1, -1, WIDTH, -WIDTH};
static const int EMPTY = 0, BLACK = 1, WHITE = 2, EDGE = 3;
static const int PASS = 361, PLANES = 24;
static const int UNKNOWN = 127, UNCLEAR = 2;

struct Board {
  uint8_t stones[POINTS];
  int ko, size;
  void clear(int lines) {
    size = lines;
    ko = 0;
    memset(stones, EDGE, POINTS);
    for (int y = 0; y < size; y++)
      for (int x = 0; x < size; x++) stones[(y + 1) * WIDTH + x + 1] = EMPTY;
  }
};

// What the last count of liberties has found.
static int chain[POINTS], liberty[8];
static uint16_t mark[POINTS], stamp = 0;

static void next_stamp() {
  if (++stamp == 0) {
    memset(mark, 0, sizeof mark);
    stamp = 1;
  }
}

// Counts the liberties of a chain up to `enough`; with `stones` all of them, and the chain's stones too.
static int liberties(const Board& board, int point, int enough, int* stones = nullptr) {
  next_stamp();
  int colour = board.stones[point], count = 0, length = 0;
  chain[length++] = point;
  mark[point] = stamp;
  for (int i = 0; i < length; i++)
    for (int step : STEPS) {
      int next = chain[i] + step;
      if (mark[next] == stamp) continue;
      if (board.stones[next] == EMPTY) {
        mark[next] = stamp;
        if (count < 8) liberty[count] = next;
        if (++count >= enough && !stones) return count;
      } else if (board.stones[next] == colour) {
        mark[next] = stamp;
        chain[length++] = next;
      }
    }
  if (stones) *stones = length;
  return count;
}

// False when the move is not legal.
static bool play(Board& board, int point, int colour) {
  if (point == board.ko || board.stones[point]) return false;
  board.stones[point] = colour;
  int taken = 0, last = 0, length;
  for (int step : STEPS) {
    int next = point + step;
    if (board.stones[next] != 3 - colour || liberties(board, next, 1, &length) > 0) continue;
    for (int i = 0; i < length; i++) board.stones[chain[i]] = EMPTY;
    taken += length;
    last = next;
  }
  int left = liberties(board, point, 2, &length);
  if (left == 0) {
    board.stones[point] = EMPTY;
    return false;
  }
  board.ko = taken == 1 && length == 1 && left == 1 ? last : 0;
  return true;
}

// Ladders, read as engine/ladder.ts reads them.
static int effort;
static bool is_lost(const Board& board, int stone, int depth);

static bool gets_away(const Board& board, int stone, int point, int depth) {
  Board after = board;
  if (!play(after, point, board.stones[stone])) return false;
  int count = liberties(after, stone, 3);
  return count >= 3 || (count == 2 && !is_lost(after, stone, depth + 1));
}

// Where chains next to those stones can be taken.
static vector<int> takes_next_to(const Board& board, const vector<int>& stones, int enemy) {
  vector<int> points;
  for (int stone : stones)
    for (int step : STEPS)
      if (board.stones[stone + step] == enemy && liberties(board, stone + step, 2) == 1) points.push_back(liberty[0]);
  return points;
}

static bool is_caught(const Board& board, int stone, int point, int depth) {
  Board after = board;
  if (!play(after, point, 3 - board.stones[stone])) return false;
  if (liberties(after, stone, 2) != 1) return false;
  if (gets_away(after, stone, liberty[0], depth + 1)) return false;
  int length;
  liberties(after, stone, 9, &length);
  vector<int> stones(chain, chain + length);
  for (int take : takes_next_to(after, stones, 3 - after.stones[stone]))
    if (gets_away(after, stone, take, depth + 1)) return false;
  return true;
}

static bool is_lost(const Board& board, int stone, int depth) {
  int count = liberties(board, stone, 3);
  if (count < 2) return true;
  if (count > 2 || depth > 80 || ++effort > 120) return false;
  int one = liberty[0], other = liberty[1];
  return is_caught(board, stone, one, depth) || is_caught(board, stone, other, depth);
}

static bool is_self_atari(const Board& board, int point, int colour) {
  int only = 0;
  for (int step : STEPS) {
    int next = point + step, stone = board.stones[next], found = next;
    if (stone == EDGE) continue;
    if (stone != EMPTY) {
      int count = liberties(board, next, 3);
      if (stone != colour && count == 1) return false;
      if (stone != colour || count == 1) continue;
      if (count > 2) return false;
      found = liberty[0] == point ? liberty[1] : liberty[0];
    }
    if (only && only != found) return false;
    only = found;
  }
  return true;
}

static int turned(int point, int size, int symmetry) {
  int y = point / 19, x = point % 19;
  if (symmetry & 1) x = size - 1 - x;
  if (symmetry & 2) y = size - 1 - y;
  if (symmetry & 4) std::swap(x, y);
  return y * 19 + x;
}

static void write_planes(const Board& board, int colour, const int* last, int symmetry, uint8_t* out) {
  memset(out, 0, PLANES * 361);
  int size = board.size;
  bool seen[POINTS] = {false};
  auto set = [&](int plane, int point) {
    out[plane * 361 + turned((point / WIDTH - 1) * 19 + point % WIDTH - 1, size, symmetry)] = 1;
  };
  auto saves = [&](int stone, int point) {
    effort = 0;
    return gets_away(board, stone, point, 0);
  };
  for (int y = 1; y <= size; y++)
    for (int x = 1; x <= size; x++) {
      int point = y * WIDTH + x, stone = board.stones[point];
      set(0, point);
      if (stone == EMPTY) {
        if (is_self_atari(board, point, colour)) set(20, point);
        if (is_self_atari(board, point, 3 - colour)) set(21, point);
      }
      if (stone == EMPTY || seen[point]) continue;
      int length, count = liberties(board, point, 9, &length), enemy = stone == colour ? 0 : 1;
      int free[2] = {liberty[0], liberty[1]};
      vector<int> stones(chain, chain + length), takes;
      if (count < 3) takes = takes_next_to(board, stones, 3 - stone);
      bool lost = false;
      if (count == 1) {
        set(enemy ? 15 : 18, free[0]);
        lost = true;
        takes.push_back(free[0]);
        for (int take : takes)
          if (saves(point, take)) {
            lost = false;
            if (!enemy) set(17, take);
          }
      } else if (count == 2) {
        for (int catching : free) {
          effort = 0;
          if (!is_caught(board, point, catching, 0)) continue;
          lost = true;
          set(enemy ? 16 : 19, catching);
        }
        takes.insert(takes.end(), free, free + 2);
        if (lost && !enemy)
          for (int take : takes)
            if (saves(point, take)) set(17, take);
      }
      for (int at : stones) {
        seen[at] = true;
        set(1 + enemy, at);
        set(3 + 3 * enemy + std::min(count, 3) - 1, at);
        if (count > 3) set(22 + enemy, at);
        if (lost) set(13, at);
      }
    }
  if (board.ko) set(9, board.ko);
  for (int i = 0; i < 3; i++)
    if (last[i] >= 0) out[(10 + i) * 361 + turned(last[i], size, symmetry)] = 1;
}

// Plays the first moves of a game; false when one is not legal.
static bool replay(Board& board, const uint16_t* moves, int count, int size, int* last) {
  board.clear(size);
  for (int i = 0; i < count; i++) {
    if (moves[i] == PASS)
      board.ko = 0;
    else if (!play(board, (moves[i] / 19 + 1) * WIDTH + moves[i] % 19 + 1, i % 2 ? WHITE : BLACK))
      return false;
  }
  for (int i = 0; i < 3; i++) last[i] = count > i && moves[count - 1 - i] != PASS ? moves[count - 1 - i] : -1;
  return true;
}

// Whether a move is a pass, or on the edge where nothing is near.
static bool is_wasted(const uint16_t* moves, int index) {
  int move = moves[index], x = move % 19, y = move / 19;
  if (move == PASS) return true;
  if (x > 0 && x < 18 && y > 0 && y < 18) return false;
  for (int i = 0; i < index; i++)
    if (moves[i] != PASS && abs(moves[i] % 19 - x) < 3 && abs(moves[i] / 19 - y) < 3) return false;
  return true;
}

// How many more stones than white black has played to some purpose.
static int extra_black_stones(const uint16_t* moves, int count) {
  int extra = 0;
  for (int i = 0; i < count; i++)
    if (!is_wasted(moves, i)) extra += i % 2 ? -1 : 1;
  return extra;
}

struct Chance {
  uint64_t state;
  uint64_t next() {
    state ^= state << 13;
    state ^= state >> 7;
    state ^= state << 17;
    return state;
  }
  int below(int limit) { return (next() >> 11) % limit; }
};

extern "C" {
// See Games.batch in positions.py.
void batch(const uint16_t* moves, const int64_t* start, const uint16_t* length, const int16_t* result, int64_t games,
           const uint16_t* first,
           int count, uint64_t seed, const int32_t* owner_of, const int8_t* owners, int owned, uint8_t* planes,
           int16_t* move, int16_t* lead, uint8_t* won, int8_t* komi, int8_t* owner, int8_t* ahead) {
  Chance chance{seed * 1000003ull + 12345};
  for (int i = 0; i < 20; i++) chance.next();
  for (int i = 0; i < count;) {
    int64_t game = chance.next() % games;
    if (owned && chance.below(1000) < owned)
      while (owner_of[game] < 0) game = chance.next() % games;
    int from = first ? first[game] : 0, turn = from + chance.below(length[game] - from), symmetry = chance.below(8), last[3];
    const uint16_t* line = moves + start[game];
    Board board;
    if (!replay(board, line, turn, 19, last)) continue;
    int colour = turn % 2 ? WHITE : BLACK, sign = colour == BLACK ? 1 : -1, margin = result[2 * game + 1];
    write_planes(board, colour, last, symmetry, planes + (int64_t)i * PLANES * 361);
    move[i] = line[turn] == PASS ? PASS : turned(line[turn], 19, symmetry);
    won[i] = result[2 * game] == sign;
    komi[i] = -13 * sign;
    ahead[i] = sign * extra_black_stones(line, turn);
    lead[i] = margin ? (won[i] ? margin : -margin) - komi[i] : 9999;
    int8_t* to = owner + (int64_t)i * 361;
    memset(to, UNKNOWN, 361);
    if (owner_of && owner_of[game] >= 0) {
      const int8_t* from = owners + (int64_t)owner_of[game] * 361;
      for (int point = 0; point < 361; point++)
        to[turned(point, 19, symmetry)] = from[point] == UNCLEAR ? UNKNOWN : 100 * sign * from[point];
    }
    i++;
  }
}

// The planes after the first moves of a game, not turned.
int position(const uint16_t* moves, int count, int size, uint8_t* planes) {
  Board board;
  int last[3];
  if (!replay(board, moves, count, size, last)) return 0;
  write_planes(board, count % 2 ? WHITE : BLACK, last, 0, planes);
  return 1;
}
}
