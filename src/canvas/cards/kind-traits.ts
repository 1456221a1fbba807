/*
 * A table of fixed traits for each kind of node: how it groups, how it glows and where it goes
 * when nodes are arranged. It is plain data but for one function, which reads the node itself.
 * `satisfies` checks the entries against `NodeKind` yet keeps their exact keys and types. Traits
 * may be missing: `note` has no `arranging`, and `layout` no `grouping`, so readers must allow for
 * that. Within the stage `references`, the orders run from generator 1 through material 2 and
 * light 3 to param 4.
 */
import { PORT } from '../graph/core';
import type { CanvasNode } from '../stage/canvas-node';
import { SELECT_BLUE } from '../stage/constants';
import type { NodeKind } from '../stage/node-kinds';

/** These tools answer in words, though their kind also has an output for pictures. */
const IN_WORDS = ['reverse', 'chat'];

/**
 * What is settled of every kind before anything else of it: its record begins with these. A kind that has more to say in
 * its `graph` begins that with the one here.
 */
export const KIND_TRAITS = {
  image: { grouping: 'member', glow: { color: SELECT_BLUE, blur: 38, opacity: 0.78 }, arranging: { order: 0 } },
  variant: {
    grouping: 'member',
    glow: { color: '#B7A57A', blur: 32, opacity: 0.66 },
    arranging: { stage: 'results' },
    graph: { feedsMedia: true },
  },
  generator: {
    grouping: 'network',
    glow: { color: '#6F9FBD', blur: 34, opacity: 0.74 },
    arranging: { isHub: true, stage: 'references', order: 1 },
    graph: { feedsMedia: true },
  },
  param: {
    grouping: 'network',
    glow: { color: '#8EA5B8', blur: 28, opacity: 0.64 },
    arranging: { stage: 'references', order: 4 },
  },
  material: {
    grouping: 'network',
    glow: { color: '#79A68D', blur: 32, opacity: 0.68 },
    arranging: { stage: 'references', order: 2 },
  },
  light: {
    grouping: 'network',
    glow: { color: '#D3A25C', blur: 34, opacity: 0.72 },
    arranging: { stage: 'references', order: 3 },
  },
  tool: {
    glow: { color: '#8297BC', blur: 30, opacity: 0.66 },
    arranging: { isHub: true, order: 5 },
    grouping: 'network',
    graph: {
      feedsMedia: true,
      sourcePort: 'image',
      // The answer depends on the single node, not its kind: 'chat' gives only the prompt port,
      // any other tool media first and then prompt. A node without a tool kind counts as an empty
      // name, which is not in the list, and so gets both.
      outputTypes: ({ vdToolKind = '' }: CanvasNode) =>
        IN_WORDS.includes(vdToolKind) ? [PORT.PROMPT] : [PORT.MEDIA, PORT.PROMPT],
    },
  },
  compare: { grouping: 'member', glow: { color: '#77A9B6', blur: 32, opacity: 0.68 }, arranging: { stage: 'side' } },
  note: { glow: { color: '#9B94A9', blur: 30, opacity: 0.64 } },
  layout: { glow: { color: '#AF91B8', blur: 32, opacity: 0.66 }, arranging: { stage: 'design', order: 1 } },
  soft: {
    glow: { color: '#C4917A', blur: 32, opacity: 0.66 },
    arranging: { stage: 'design', order: 0 },
  },
  softplant: { glow: { color: '#BE8E76', blur: 34, opacity: 0.7 }, arranging: { stage: 'design' } },
  error: {
    grouping: 'member',
    glow: { color: '#C96A5A', blur: 34, opacity: 0.74 },
    arranging: { stage: 'results' },
  },
  collapsed: { glow: { color: '#7F9AAA', blur: 30, opacity: 0.64 }, arranging: {}, graph: { feedsMedia: true } },
} satisfies Record<string, Partial<NodeKind>>;
