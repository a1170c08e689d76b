// Games of the network against itself on small boards, many at once, with a search that only the network leads. At the
// root a few moves are drawn by their chances and halved until one is left (Gumbel search): every move that is played
// shows the network a better choice than its own, even after thirty looks.
#include <cmath>
#include <cstdio>
#include <vector>

#include "playouts.h"
using std::vector;

static const int PASS = 361, PLANES = 24;
static const int CONSIDERED = 8;
static const int MOST_MOVES = 24;  // looked at in positions after the first
static const float CURIOSITY = 1.1f, CONVICTION = 0.4f, NOBODY = -1e9f;

typedef int Position(const uint16_t* moves, int count, int size, uint8_t* planes);

// Values are those for the player who made the node's move, from 0 to 1.
struct Node {
  int16_t move;
  int first, children, visits;
  float appeal, chance, value, luck;
  float mean() const { return value / visits; }
};

struct Game {
  Board board;
  int size, colour, length, looks_left, wasted;
  uint16_t moves[600];
  float komi;
  vector<Node> tree;
  vector<int> path;
  int colour_there;  // to move at the end of the path
  vector<uint8_t> rows;
  vector<int> turns;  // who was to move in each row
  int area() const { return size * size; }
  // For each position: planes in bits, shares of moves, owners, the margin and the komi of the side to move, how it stood.
  int row_size() const { return 5 * area() + 1 + 5; }
};

struct Table {
  vector<Game> games;
  Position* position;
  Chance chance;
  FILE* file;
  int looks, finished = 0;
  uint8_t planes[PLANES * 361];
  vector<int> order;  // how often a move must have been tried to be next
};

static uint16_t name_of(int point) { return point ? (point / WIDTH - 1) * 19 + point % WIDTH - 1 : PASS; }

static float luck(Chance& chance) { return -logf(-logf((chance.below(1 << 20) + 0.5f) / (1 << 20))); }

static void begin(Table& table, Game& game) {
  Chance& chance = table.chance;
  game.board.clear(game.size);
  game.colour = BLACK;
  game.length = 0;
  game.tree.clear();
  game.rows.clear();
  game.turns.clear();
  game.komi = chance.below(2) ? 7 : 4.5f + 0.5f * chance.below(11);
  // Some games begin with moves at random, so that uneven positions are known too.
  game.wasted = chance.below(3) ? 0 : 1 + chance.below(4);
}

static void play(Game& game, int point) {
  game.moves[game.length++] = name_of(point);
  if (point)
    game.board.play(point, game.colour);
  else
    game.board.pass();
  game.colour = 3 - game.colour;
  game.tree.clear();
}

// What a lead of black is worth to black: to win, and a little by how much.
static float worth(float lead, float spread) {
  float win = spread ? 1 / (1 + expf(-1.7f * lead / spread)) : lead > 0 ? 1 : lead < 0 ? 0 : 0.5f;
  return 0.9f * win + 0.1f / (1 + expf(-lead / 8));
}

static void learn(Game& game, float black) {
  int colour = 3 - game.colour;
  for (int node : game.path) {
    game.tree[node].visits++;
    game.tree[node].value += colour == BLACK ? black : 1 - black;
    colour = 3 - colour;
  }
}

// Moves that were not tried are taken to be worth what the tried ones are, weighed by their chances.
static float untried(const Game& game, const Node& root) {
  float sum = 0, chances = 0, here = 1 - root.mean();
  int visits = 0;
  for (int i = root.first; i < root.first + root.children; i++) {
    const Node& child = game.tree[i];
    if (!child.visits) continue;
    visits += child.visits;
    chances += child.chance;
    sum += child.chance * child.mean();
  }
  return visits ? (here + visits * sum / chances) / (1 + visits) : here;
}

static float conviction(const Game& game, const Node& root) {
  int most = 0;
  for (int i = root.first; i < root.first + root.children; i++) most = std::max(most, game.tree[i].visits);
  return CONVICTION * (50 + most);
}

// The best move at the root among those that were tried so often.
static int best_tried(const Game& game, int visits) {
  const Node& root = game.tree[0];
  float most = NOBODY, strength = conviction(game, root), rest = untried(game, root);
  int best = -1;
  for (int i = root.first; i < root.first + root.children; i++) {
    const Node& child = game.tree[i];
    if (child.visits != visits) continue;
    float value = child.luck + child.appeal + strength * (child.visits ? child.mean() : rest);
    if (value > most) {
      most = value;
      best = i;
    }
  }
  return best;
}

static int select(const Game& game, const Node& node) {
  float root = sqrtf(node.visits), rest = std::max(0.f, 1 - node.mean() - 0.1f), most = NOBODY;
  int best = node.first;
  for (int i = node.first; i < node.first + node.children; i++) {
    const Node& child = game.tree[i];
    float value = (child.visits ? child.mean() : rest) + CURIOSITY * child.chance * root / (1 + child.visits);
    if (value > most) {
      most = value;
      best = i;
    }
  }
  return best;
}

// Notes what the search has found: the shares that the moves of the root deserve.
static void note(Table& table, Game& game) {
  const Node& root = game.tree[0];
  int area = game.area(), size = game.size;
  game.rows.resize(game.rows.size() + game.row_size(), 0);
  uint8_t* row = &game.rows[game.rows.size() - game.row_size()];
  table.position(game.moves, game.length, size, table.planes);
  for (int plane = 0; plane < PLANES; plane++)
    for (int i = 0; i < area; i++)
      row[3 * i + plane / 8] |= table.planes[plane * 361 + i / size * 19 + i % size] << plane % 8;
  float strength = conviction(game, root), rest = untried(game, root), most = NOBODY, sum = 0;
  vector<float> shares;
  for (int i = root.first; i < root.first + root.children; i++) {
    const Node& child = game.tree[i];
    shares.push_back(child.appeal + strength * (child.visits ? child.mean() : rest));
    most = std::max(most, shares.back());
  }
  for (float& share : shares) sum += share = expf(share - most);
  for (int i = 0; i < root.children; i++) {
    int move = game.tree[root.first + i].move;
    row[3 * area + (move ? (move / WIDTH - 1) * size + move % WIDTH - 1 : area)] = lroundf(250 * shares[i] / sum);
  }
  row[game.row_size() - 1] = lroundf(250 * (1 - root.mean()));
  game.turns.push_back(game.colour);
}

// Whether every point is held for good, or may not be touched. `sums` gets who holds it in 48 play-outs.
static bool is_over(Table& table, const Game& game, int* sums) {
  std::fill(sums, sums + 361, 0);
  for (int done = 0, more = 8; done < 48; done += more, more = 20) {
    count_holders(game.board, game.size, done, done + more, table.chance, sums);
    for (int y = 1; y <= game.size; y++)
      for (int x = 1; x <= game.size; x++) {
        int point = y * WIDTH + x, chain;
        if (abs(sums[(y - 1) * 19 + x - 1]) * 4 >= 3 * (done + more)) continue;
        if (game.board.stones[point] || !game.board.is_self_atari(point, game.colour, chain)) return false;
      }
  }
  return true;
}

static void finish(Table& table, Game& game, const int* sums) {
  int area = game.area(), margin = 0;
  vector<int8_t> owners;
  for (int y = 0; y < game.size; y++)
    for (int x = 0; x < game.size; x++) {
      int sum = sums[y * 19 + x];
      owners.push_back(sum > 14 ? 1 : sum < -14 ? -1 : 0);
      margin += owners.back();
    }
  for (size_t i = 0; i < game.turns.size(); i++) {
    int sign = game.turns[i] == BLACK ? 1 : -1;
    uint8_t* end = &game.rows[i * game.row_size()] + 4 * area + 1;
    for (int point = 0; point < area; point++) end[point] = sign * owners[point];
    int16_t lead = sign * margin, komi = -sign * lroundf(2 * game.komi);
    memcpy(end + area, &lead, 2);
    memcpy(end + area + 2, &komi, 2);
  }
  fwrite(game.rows.data(), 1, game.rows.size(), table.file);
  table.finished++;
  begin(table, game);
}

static int any_sensible(const Game& game, Chance& chance) {
  for (int tries = 0; tries < 50; tries++) {
    int point = game.board.empty[chance.below(game.board.empty_count)];
    if (game.board.is_legal(point, game.colour) && !game.board.is_eye(point, game.colour)) return point;
  }
  return 0;
}

static void play_best(Table& table, Game& game) {
  int sums[361];
  note(table, game);
  int most = 0;
  const Node& root = game.tree[0];
  for (int i = root.first; i < root.first + root.children; i++) most = std::max(most, game.tree[i].visits);
  play(game, game.tree[best_tried(game, most)].move);
  bool passed = game.length > 1 && game.moves[game.length - 1] == PASS && game.moves[game.length - 2] == PASS;
  if (passed || game.length > 2 * game.area()) {
    std::fill(sums, sums + 361, 0);
    count_holders(game.board, game.size, 0, 48, table.chance, sums);
  } else if (game.length < game.area() / 4 || !is_over(table, game, sums)) {
    return;
  }
  finish(table, game, sums);
}

// Goes on until the network has to look at a position. `moves` gets those that lead to it.
static int next_question(Table& table, Game& game, uint16_t* moves) {
  while (true) {
    if (game.length < game.wasted) {
      play(game, table.chance.below(4) ? any_sensible(game, table.chance) : 0);
      continue;
    }
    if (game.tree.empty()) {
      game.tree.push_back({0, 0, 0, 0, 0, 1, 0, 0});
      game.path.assign(1, 0);
      game.colour_there = game.colour;
      game.looks_left = table.looks;
      memcpy(moves, game.moves, 2 * game.length);
      return game.length;
    }
    if (!game.looks_left) {
      play_best(table, game);
      continue;
    }
    int node = best_tried(game, table.order[table.looks - game.looks_left--]), length = game.length;
    if (node < 0) continue;  // There are fewer moves than places.
    memcpy(moves, game.moves, 2 * length);
    game.path.assign(1, 0);
    while (true) {
      game.path.push_back(node);
      moves[length++] = name_of(game.tree[node].move);
      if (!game.tree[node].children) break;
      node = select(game, game.tree[node]);
    }
    game.colour_there = length % 2 ? WHITE : BLACK;
    if (length < 2 || moves[length - 1] != PASS || moves[length - 2] != PASS) return length;
    Board end = game.board;
    int colour = game.colour, sums[361] = {0}, lead = 0;
    for (size_t i = 1; i < game.path.size(); i++, colour = 3 - colour) {
      int move = game.tree[game.path[i]].move;
      if (move) end.play(move, colour);
      else end.pass();
    }
    count_holders(end, game.size, 0, 12, table.chance, sums);
    for (int sum : sums) lead += sum > 3 ? 1 : sum < -3 ? -1 : 0;
    learn(game, worth(lead - game.komi, 0));
  }
}

// Gives the position at the end of the path its moves, the likeliest first.
static void expand(Table& table, Game& game, const float* appeal) {
  Board board = game.board;
  int colour = game.colour;
  for (size_t i = 1; i < game.path.size(); i++, colour = 3 - colour) {
    int move = game.tree[game.path[i]].move;
    if (move) board.play(move, colour);
    else board.pass();
  }
  bool is_root = game.path.size() == 1;
  vector<Node> found(1, {0, 0, 0, 0, appeal[game.area()], 0, 0, 0});
  for (int i = 0; i < board.empty_count; i++) {
    int point = board.empty[i];
    if (board.is_eye(point, colour) || !board.is_legal(point, colour)) continue;
    found.push_back({(int16_t)point, 0, 0, 0, appeal[(point / WIDTH - 1) * game.size + point % WIDTH - 1], 0, 0, 0});
  }
  std::sort(found.begin(), found.end(), [](const Node& a, const Node& b) { return a.appeal > b.appeal; });
  if (!is_root && found.size() > MOST_MOVES) found.resize(MOST_MOVES);
  float sum = 0, most = found[0].appeal;
  for (Node& node : found) {
    sum += node.chance = expf(node.appeal - most);
    if (is_root) node.luck = luck(table.chance);
  }
  for (Node& node : found) node.chance /= sum;
  Node& node = game.tree[game.path.back()];
  node.first = game.tree.size();
  node.children = found.size();
  game.tree.insert(game.tree.end(), found.begin(), found.end());
}

extern "C" {
void* open_table(int count, int size, int looks, uint64_t seed, Position* position, const char* file) {
  Table* table = new Table{vector<Game>(count), position, Chance(seed), fopen(file, "ab"), looks};
  for (Game& game : table->games) {
    game.size = size;
    begin(*table, game);
  }
  int steps = ceilf(log2f(CONSIDERED)), considered = CONSIDERED, visits[CONSIDERED] = {0};
  while ((int)table->order.size() < looks) {
    for (int round = std::max(1, looks / (steps * considered)); round; round--)
      for (int i = 0; i < considered; i++) table->order.push_back(visits[i]++);
    considered = std::max(2, considered / 2);
  }
  return table;
}

// The planes that the network has to see, one position of each game: points, then planes, as bfloat16.
void ask(void* at, uint16_t* out) {
  Table& table = *(Table*)at;
  uint16_t moves[900];
  for (Game& game : table.games) {
    int length = next_question(table, game, moves), size = game.size;
    table.position(moves, length, size, table.planes);
    for (int y = 0; y < size; y++)
      for (int x = 0; x < size; x++, out += PLANES)
        for (int plane = 0; plane < PLANES; plane++)
          out[plane] = table.planes[plane * 361 + y * 19 + x] ? 0x3f80 : 0;
  }
}

// Takes the network's answers: appeal of all moves, lead and spread for the side to move.
void answer(void* at, const float* appeal, const float* lead, const float* spread) {
  Table& table = *(Table*)at;
  for (Game& game : table.games) {
    expand(table, game, appeal);
    float black = game.colour_there == BLACK ? *lead : -*lead;
    learn(game, worth(black - game.komi, *spread));
    appeal += game.area() + 1;
    lead++;
    spread++;
  }
}

int finished(void* at) {
  Table& table = *(Table*)at;
  fflush(table.file);
  return table.finished;
}
}
