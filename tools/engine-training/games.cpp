// Games of the network against itself: at first sight, and with a search by play-outs that begins with its view.
#include <cmath>
#include <vector>

#include "playouts.h"
using std::vector;

static const int PASS = 361, UNCLEAR = 2;

struct Game {
  Board board;
  int size, colour, passes, length;
  uint16_t moves[600];
  void clear() {
    board.clear(size);
    colour = BLACK;
    passes = length = 0;
  }
  void play(int point) {
    moves[length++] = point ? (point / WIDTH - 1) * 19 + point % WIDTH - 1 : PASS;
    if (point) {
      board.play(point, colour);
      passes = 0;
    } else {
      board.pass();
      passes++;
    }
    colour = 3 - colour;
  }
  int last() const {
    if (length == 0 || moves[length - 1] == PASS) return 0;
    return (moves[length - 1] / 19 + 1) * WIDTH + moves[length - 1] % 19 + 1;
  }
};

// A node of the search. Wins are those of the player who made its move; `later` counts play-outs in which that player
// came to the point at any later time.
struct Node {
  int16_t move;
  int first, children, visits, later;
  float chance, wins, later_wins;
};

static vector<Node> tree;

static void expand(int node, const Board& board, int colour, int last, const float* first_look) {
  int first = tree.size(), size;
  float total = 0;
  for (int i = 0; i < board.empty_count; i++) {
    int point = board.empty[i];
    if (board.is_eye(point, colour) || !board.is_legal(point, colour)) continue;
    float chance = 1;
    if (first_look) {
      chance = first_look[(point / WIDTH - 1) * 19 + point % WIDTH - 1] + 0.002f;
    } else {
      bool near = false, edge = false, stones = false;
      for (int step : STEPS) {
        int stone = board.stones[point + step];
        near |= point + step == last;
        edge |= stone == EDGE;
        stones |= stone == BLACK || stone == WHITE;
        if (stone == 3 - colour && board.in_atari(point + step)) chance += 12;
        if (stone == colour && board.in_atari(point + step)) chance += 6;
      }
      for (int step : CORNERS) {
        int stone = board.stones[point + step];
        near |= point + step == last;
        stones |= stone == BLACK || stone == WHITE;
      }
      if (near) chance += 3;
      if (edge && !stones) chance *= 0.1f;
      if (board.is_self_atari(point, colour, size)) chance *= 0.1f;
    }
    tree.push_back({(int16_t)point, 0, 0, 0, 0, chance, 0, 0});
    total += chance;
  }
  tree.push_back({0, 0, 0, 0, 0, total * 0.002f + 1e-4f, 0, 0});
  total += tree.back().chance;
  for (int i = first; i < (int)tree.size(); i++) tree[i].chance /= total;
  tree[node].first = first;
  tree[node].children = tree.size() - first;
}

static int select(const Node& node) {
  float root = sqrtf(node.visits + 1.f), untried = node.visits ? 1 - node.wins / node.visits - 0.1f : 0.4f, most = -1e9;
  int best = node.first;
  for (int i = node.first; i < node.first + node.children; i++) {
    const Node& child = tree[i];
    float value = child.visits ? child.wins / child.visits : untried;
    if (child.later) {
      float trust = child.later / (child.later + child.visits + child.later * (float)child.visits / 600 + 3.f);
      value += trust * (child.later_wins / child.later - value);
    }
    value += 0.9f * child.chance * root / (1 + child.visits);
    if (value > most) {
      most = value;
      best = i;
    }
  }
  return best;
}

// Searches a position; `held` gets the share of play-outs in which black more than white held each point.
static int choose(const Game& game, const float* first_look, int playouts, Chance& chance, float komi, float* held) {
  tree.assign(1, {0, 0, 0, 0, 0, 1, 0, 0});
  expand(0, game.board, game.colour, game.last(), first_look);
  memset(held, 0, sizeof(float) * POINTS);
  vector<int> path;
  for (int i = 0; i < playouts; i++) {
    Board board = game.board;
    int colour = game.colour, node = 0, last = game.last(), before = last ? 0 : -1;
    uint8_t first[POINTS] = {0};
    bool ended = false;
    path.assign(1, 0);
    while (tree[node].children && !ended) {
      node = select(tree[node]);
      path.push_back(node);
      int move = tree[node].move;
      if (move) {
        board.play(move, colour);
        if (!first[move]) first[move] = colour;
      } else {
        board.pass();
      }
      colour = 3 - colour;
      ended = !move && before == 0;
      before = last = move;
      if (!ended && !tree[node].children && tree[node].visits >= 5) expand(node, board, colour, last, nullptr);
    }
    if (!ended) play_out(board, colour, chance, last, first);
    int lead = 0;
    for (int y = 1; y <= game.size; y++)
      for (int x = 1; x <= game.size; x++) {
        int owner = holder(board, y * WIDTH + x);
        lead += owner;
        held[y * WIDTH + x] += owner;
      }
    // Winning counts most, and a little by how much.
    float wins = 0.9f * (lead > komi ? 1 : lead < komi ? 0 : 0.5f) + 0.1f / (1 + expf(-(lead - komi) / 8));
    int player = 3 - game.colour;
    for (int at : path) {
      tree[at].visits++;
      tree[at].wins += player == BLACK ? wins : 1 - wins;
      player = 3 - player;
      for (int child = tree[at].first; child < tree[at].first + tree[at].children; child++) {
        if (!tree[child].move || first[tree[child].move] != player) continue;
        tree[child].later++;
        tree[child].later_wins += player == BLACK ? wins : 1 - wins;
      }
    }
  }
  for (int point = 0; point < POINTS; point++) held[point] /= playouts;

  int begin = tree[0].first, end = begin + tree[0].children, best = begin;
  for (int i = begin; i < end; i++)
    if (tree[i].visits > tree[best].visits) best = i;
  if (game.length >= 6 && chance.below(12)) return tree[best].move;
  // Some moves are drawn by their visits, so that games differ.
  int drawn = chance.below(playouts);
  for (int i = begin; i < end; i++)
    if ((drawn -= tree[i].visits) < 0) return tree[i].visits * 6 > tree[best].visits ? tree[i].move : tree[best].move;
  return tree[best].move;
}

// Whether every point is held for good, or may not be touched.
static bool is_settled(const Game& game, const float* held) {
  int size;
  for (int y = 1; y <= game.size; y++)
    for (int x = 1; x <= game.size; x++) {
      int point = y * WIDTH + x;
      if (fabsf(held[point]) >= 0.8f) continue;
      if (game.board.stones[point] || !game.board.is_self_atari(point, game.colour, size)) return false;
    }
  return true;
}

static Game& at(void* games, int index) { return ((Game*)games)[index]; }

extern "C" {
void* open_games(int count, int size) {
  Game* games = new Game[count];
  for (int i = 0; i < count; i++) {
    games[i].size = size;
    games[i].clear();
  }
  return games;
}
void restart(void* games, int index) { at(games, index).clear(); }

int moves_of(void* games, int index, uint16_t* out) {
  Game& game = at(games, index);
  memcpy(out, game.moves, 2 * game.length);
  return game.length;
}

// Searches one move and plays it. Gives 1 when the game is over, with owners and black's points less white's.
int advance(void* games, int index, const float* first_look, int playouts, float komi, uint64_t seed, int8_t* owners,
            int* margin) {
  Game& game = at(games, index);
  Chance chance(seed);
  float held[POINTS];
  int move = choose(game, first_look, playouts, chance, komi, held);
  game.play(is_settled(game, held) || game.length > 3 * game.size * game.size - 2 ? 0 : move);
  if (game.passes < 2) return 0;
  *margin = 0;
  memset(owners, 0, 361);
  for (int y = 0; y < game.size; y++)
    for (int x = 0; x < game.size; x++) {
      float share = held[(y + 1) * WIDTH + x + 1];
      owners[y * 19 + x] = share > 0.3f ? 1 : share < -0.3f ? -1 : 0;
      *margin += owners[y * 19 + x];
    }
  return 1;
}

// For players who choose their moves themselves.
void sensible(void* games, int index, uint8_t* out) {
  const Game& game = at(games, index);
  memset(out, 0, 361);
  for (int i = 0; i < game.board.empty_count; i++) {
    int point = game.board.empty[i];
    out[(point / WIDTH - 1) * 19 + point % WIDTH - 1] =
        !game.board.is_eye(point, game.colour) && game.board.is_legal(point, game.colour);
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
  count_holders(game.board, game.size, 0, playouts, chance, sums);
  for (int point = 0; point < 361; point++) {
    bool on_board = point % 19 < game.size && point / 19 < game.size;
    int sign = sums[point] > 0 ? 1 : sums[point] < 0 ? -1 : 0;
    owners[point] = !on_board ? 0 : abs(sums[point]) * 2 < playouts ? UNCLEAR : sign;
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
