// What torch does slowly for bfloat16 with the channels last: pooling over the board, and adding one value per channel.
#include <cstdint>
#include <cstring>
#include <vector>

static inline float up(uint16_t value) {
  uint32_t bits = (uint32_t)value << 16;
  float result;
  memcpy(&result, &bits, 4);
  return result;
}
static inline uint16_t down(float value) {
  uint32_t bits;
  memcpy(&bits, &value, 4);
  return (bits + 0x7fff + ((bits >> 16) & 1)) >> 16;
}

extern "C" {
void pool(const uint16_t* images, int count, int points, int channels, float* means, float* mosts, int32_t* wheres) {
  for (int i = 0; i < count; i++) {
    float *mean = means + i * channels, *most = mosts + i * channels;
    int32_t* where = wheres + i * channels;
    const uint16_t* image = images + (int64_t)i * points * channels;
    for (int c = 0; c < channels; c++) {
      mean[c] = 0;
      most[c] = -1e30f;
      where[c] = 0;
    }
    for (int point = 0; point < points; point++)
      for (int c = 0; c < channels; c++) {
        float value = up(image[point * channels + c]);
        bool more = value > most[c];
        mean[c] += value;
        most[c] = more ? value : most[c];
        where[c] = more ? point : where[c];
      }
    for (int c = 0; c < channels; c++) mean[c] /= points;
  }
}
void pool_back(const float* means, const float* mosts, const int32_t* wheres, int count, int points, int channels,
               uint16_t* slopes) {
  std::vector<uint16_t> row(channels);
  for (int i = 0; i < count; i++) {
    const float *mean = means + i * channels, *most = mosts + i * channels;
    uint16_t* slope = slopes + (int64_t)i * points * channels;
    for (int c = 0; c < channels; c++) row[c] = down(mean[c] / points);
    for (int point = 0; point < points; point++) memcpy(slope + point * channels, row.data(), 2 * channels);
    for (int c = 0; c < channels; c++)
      slope[wheres[i * channels + c] * channels + c] = down(mean[c] / points + most[c]);
  }
}
void add(const uint16_t* images, const float* values, int count, int points, int channels, uint16_t* results) {
  for (int i = 0; i < count; i++)
    for (int point = 0; point < points; point++)
      for (int c = 0; c < channels; c++) {
        int64_t at = ((int64_t)i * points + point) * channels + c;
        results[at] = down(up(images[at]) + values[i * channels + c]);
      }
}
void sum(const uint16_t* slopes, int count, int points, int channels, float* sums) {
  memset(sums, 0, sizeof(float) * count * channels);
  for (int i = 0; i < count; i++)
    for (int point = 0; point < points; point++)
      for (int c = 0; c < channels; c++)
        sums[i * channels + c] += up(slopes[((int64_t)i * points + point) * channels + c]);
}
}
