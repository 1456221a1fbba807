/*
 * Checks how model answers become page copy and design concepts, with answers that are well
 * formed, fenced, broken, too long or empty. Usable ones must come out as clean text within the
 * limits, and the others must throw, so that they are not taken for copy.
 */
import { expect, test } from 'vitest';
import { conceptIn, parseLayoutPageCopyAnswer } from './read-copy';

const BODY = '沙发与地毯沿窗景展开。';
/**
 * Six characters 200 times make 1200, more than either limit for a text. A full stop ends every
 * sixth character, which decides where the cuts fall.
 */
const LONG = '沿窗景展开。'.repeat(200);

// In the last row the body may have 320 characters; the last full stop within them is the 318th,
// so the cut falls there. The title is simply cut at 24.
test.each([
  ['as asked for', `{"title":"湖光入室","body":"${BODY}"}`, '湖光入室', BODY],
  [
    'in a fence with words around it',
    `好的：\n\`\`\`json\n{"title":"湖光","body":"${BODY}"}\n\`\`\`\n请查收`,
    '湖光',
    BODY,
  ],
  [
    'with its lines and quotation marks as they are',
    '{"title":"灯下",\n"body":"以"静"为题，\n灯在 2 米处"}',
    '灯下',
    '以"静"为题，灯在 2 米处',
  ],
  ['without a title', `{"body":"${BODY}"}`, '客厅', BODY],
  ['as plain words', `# ${BODY}`, '客厅', BODY],
  ['too long', `{"title":"${'长'.repeat(30)}","body":"${LONG}"}`, '长'.repeat(24), LONG.slice(0, 318)],
])('the copy of a page is read %s', (_, answer, title, body) => {
  expect(parseLayoutPageCopyAnswer(answer, '客厅')).toEqual({ title, body });
});

test.each([`{"title":"湖光入室","body":"${BODY}`, '{"title":"湖光入室","body":""}', '{"title":{}}', ' '])(
  'an answer that is cut off or says nothing fails: %s',
  (answer) => {
    expect(() => parseLayoutPageCopyAnswer(answer, '客厅')).toThrow('没有返回有效文案');
  },
);

// Without a sentence mark the cut falls at exactly 900 characters; with one at every sixth, 900 is
// itself the end of a sentence. From a record, the longest string is taken, whatever its name.
test.each([
  ['**设计概念**：光从湖面折入。', '光从湖面折入。'],
  [
    '```markdown\n# 设计概念：\n光从湖面折入。\n\n## 材质\n![图](https://a.example/1.png)棉麻\n```',
    '光从湖面折入。\n\n材质\n棉麻',
  ],
  ['光'.repeat(1200), '光'.repeat(900)],
  [LONG, LONG.slice(0, 900)],
  ['```json\n{"title":"湖光","concept":"光从湖面折入。"}\n```', '光从湖面折入。'],
  ['{"concept":"光从湖面折入。\n木色接住它。"}', '光从湖面折入。木色接住它。'],
  ['[湖光] 光从湖面折入。', '[湖光] 光从湖面折入。'],
])('a design concept comes without what a model puts around it', (answer, concept) => {
  expect(conceptIn(answer)).toBe(concept);
});

test.each(['```\n```', '[{"name":"三人沙发"}]', '{"concept":"光从湖面'])(
  'no design concept is no success: %s',
  (answer) => {
    expect(() => conceptIn(answer)).toThrow('视觉模型没有返回有效设计概念');
  },
);
