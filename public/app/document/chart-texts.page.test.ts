import { beforeAll, expect, test } from 'vitest';
import { commands } from 'vitest/browser';
import { renderMdxLiteRows } from '../../../src/content/mdx-lite/render.js';
import { createRandom, type Random } from '../../../src/testing/random.js';

beforeAll(async () => {
  const style = document.createElement('style');
  const files = ['tokens', 'charts'].map((name) => commands.readFile(`public/styles/${name}.css`));
  style.textContent = (await Promise.all(files)).join('');
  document.head.append(style);
});

const CHARTS = 150;

const TYPES = ['line', 'bar', 'grouped-bar', 'stacked-bar', 'combo', 'combo-dual-axis'] as const;
const WORDS = [
  'EU',
  'North America',
  '东部沿海地区',
  'MWMWMW',
  '2024-11-11',
  'illi',
  'Ångström & Co',
];

function randomName(random: Random): string {
  const [first = '', ...others] = WORDS;
  const words = Array.from({ length: random.chance(0.1) ? 30 : 1 + random.below(2) }, () =>
    random.pick([first, ...others]),
  );
  return words.join(' ');
}

function randomValue(random: Random, size: number): number | null {
  if (random.chance(0.1)) return null;
  const value = (random.below(2000) - (random.chance(0.2) ? 1000 : 0)) * size;
  return Number(value.toPrecision(4));
}

function randomChart(seed: number): string {
  const random = createRandom(seed);
  const keys = Array.from({ length: 2 + random.below(9) }, (_, index) => `s${index}`);
  const sizes = [random.below(14) - 5, random.below(14) - 5].map((power) => 10 ** power);
  const rows = Array.from({ length: 1 + random.below(random.chance(0.2) ? 100 : 12) }, () => ({
    name: randomName(random),
    ...Object.fromEntries(
      keys.map((key, index) => [key, randomValue(random, sizes[Math.min(index, 1)] ?? 1)]),
    ),
  }));
  const names = Object.fromEntries(keys.map((key) => [`${key}Label`, randomName(random)]));
  const highlighted = rows.filter(() => random.chance(0.1)).map(({ name }) => name);
  return renderMdxLiteRows('Chart', rows, {
    ...names,
    type: random.pick(TYPES),
    x: 'name',
    series: keys.join(),
    highlight: highlighted.join(),
    unit: random.chance(0.5) ? randomName(random) : '',
    rightUnit: random.chance(0.5) ? randomName(random) : '',
  });
}

interface TextBox {
  readonly text: string;
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

function boxOf(element: SVGTextElement): TextBox {
  const { x, y, width, height } = element.getBBox();
  const turned = element.transform.baseVal.consolidate()?.matrix;
  // No letter fills the whole height of its line.
  const corners = [new DOMPoint(x, y + 2), new DOMPoint(x + width, y + height - 2)].map((corner) =>
    corner.matrixTransform(turned),
  );
  const [xs, ys] = [corners.map((corner) => corner.x), corners.map((corner) => corner.y)];
  return {
    text: element.textContent ?? '',
    left: Math.min(...xs),
    right: Math.max(...xs),
    top: Math.min(...ys),
    bottom: Math.max(...ys),
  };
}

function unreadableTexts(svg: SVGSVGElement): string[] {
  const { x, y, width, height } = svg.viewBox.baseVal;
  const boxes = Array.from(svg.querySelectorAll('text'), boxOf);
  return boxes.flatMap((box, index) => {
    const { text, left, right, top, bottom } = box;
    const isCut = left < x || right > x + width || top < y || bottom > y + height;
    const below = boxes
      .slice(0, index)
      .filter(
        (other) =>
          left < other.right && other.left < right && top < other.bottom && other.top < bottom,
      );
    return [
      ...(isCut ? [`${text} is cut off`] : []),
      ...below.map((other) => `${text} stands on ${other.text}`),
    ];
  });
}

test('whatever a chart shows, all its texts can be read', () => {
  const faults = Array.from({ length: CHARTS }, (_, seed) => {
    document.body.innerHTML = randomChart(seed);
    const svg = document.querySelector('svg');
    return { seed, texts: svg ? unreadableTexts(svg) : ['nothing is drawn'] };
  });
  expect(faults.filter(({ texts }) => texts.length > 0)).toEqual([]);
});
