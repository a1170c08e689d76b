"""Chinese texts as the sounds that the speech model knows, the way a Go teacher says them.

chinese.json holds `words` with their pinyin, where the usual dictionaries are wrong in talk about Go, and `replace` with
patterns and what is said instead.
"""

import json
import logging
import re
from pathlib import Path

import cn2an
import jieba
from misaki.zh import ZHG2P
from pypinyin import Style, lazy_pinyin

han = '\u4e00-\u9fff'
own = json.loads(Path(__file__).with_suffix('.json').read_text('utf-8'))
own_words = {word: pinyin.split() for word, pinyin in own['words'].items()}

jieba.setLogLevel(logging.ERROR)
cutter = jieba.Tokenizer()
for own_word in own_words:
    cutter.add_word(own_word)


def words_of(text):
    for word in cutter.lcut(text, HMM=False):
        # 看一看 in one word would be run together.
        yield from word if re.fullmatch(r'(.)一\1', word) else [word]


def pinyin_of(word):
    return own_words.get(word) or lazy_pinyin(word, style=Style.TONE3, neutral_tone_with_five=True)


def one_or_not(text, at, next_tone, place, length):
    """The syllable of 一 or 不: its tone follows from what stands beside it, and from its place in a word."""
    syllable = 'yi' if text[at] == '一' else 'bu'
    before = text[at - 1] if at else ''
    is_between_twins = before and text[at + 1 : at + 2] == before and text[at - 2 : at - 1] != '一'  # 看一看, 是不是
    if is_between_twins or (syllable == 'bu' and (place, length) == (1, 3)):  # 来不及
        return f'{syllable}5'
    is_number = not next_tone or place + 1 == length > 1 or before in ('第', '十')  # 唯一, 第一手
    if syllable == 'yi' and is_number:
        return 'yi1'
    return f'{syllable}{2 if next_tone == "4" else 4}'


def with_third_tones(syllables):
    """Of two third tones the first is spoken as a second one."""
    pairs = zip(syllables, [*syllables[1:], ''])
    return [f'{one[:-1]}2' if one.endswith('3') and other.endswith('3') else one for one, other in pairs]


def syllables_of(text):
    """Of each word in a stretch without a pause, with the tones that change beside others."""
    words = list(words_of(text))
    spoken = [list(pinyin_of(word)) for word in words]
    tones = ''.join(syllable[-1] for syllables in spoken for syllable in syllables)
    at = 0
    for word, syllables in zip(words, spoken):
        for place, sign in enumerate(word):
            if sign in '一不' and word not in own_words:
                syllables[place] = one_or_not(text, at, tones[at + 1 : at + 2], place, len(word))
            at += 1
    spoken = [with_third_tones(syllables) for syllables in spoken]
    for syllables, following in reversed([*zip(spoken, spoken[1:])]):
        syllables[-1] = with_third_tones([syllables[-1], following[0]])[0]
    return spoken


def sounds(text):
    for pattern, said in own['replace']:
        text = re.sub(pattern, said, text)
    text = ZHG2P.map_punctuation(cn2an.transform(text, 'an2cn'))
    text = re.sub(r' +(?=[ ,.:;!?”)])', '', text)
    parts = re.findall(f'[{han}]+|[^{han}]+', text)
    spoken = [
        ' '.join(''.join(map(ZHG2P.py2ipa, word)) for word in syllables_of(part))
        if re.match(f'[{han}]', part)
        else part
        for part in parts
    ]
    return ''.join(spoken).replace('\u032f', '')


shortest = 7


def sentences(text):
    """One by one: in one go the model hardly pauses between them. Very short ones it speaks badly alone."""
    found = ['']
    for sentence in re.findall(r'[^。！？]+[。！？]*[」”』]?', text):
        if len(found[-1]) < shortest:
            found[-1] += sentence
        else:
            found.append(sentence)
    if len(found) > 1 and len(found[-1]) < shortest:
        found[-2:] = [''.join(found[-2:])]
    return [sounds(sentence) for sentence in found]
