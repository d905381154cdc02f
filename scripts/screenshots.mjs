import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname } from 'node:path';
import { openStage } from '../e2e/support/stage.ts';
import { takePicture } from '../e2e/support/takePicture.ts';
import { bundleWeb, isBundleFresh } from './bundle.mjs';
import { ensureChromium } from './lib/chromium.mjs';
import { main, root } from './lib/run.mjs';
import { shotsOf, usage } from './lib/shots.mjs';

/** The pictures in the README, each with the words of the command that takes it. */
const readmePictures = {
  desktop: '/chat/sess_signups desktop en',
  conversation: '/chat/sess_login zh',
  project: '/profile press=root-tab-projects press=atlas-web en dark',
  guest: `/spaces/room_launch browser 800x844 en
    type=phone-input:13800138000 type=code-input:123456 press=login-btn`,
};

const phone = '390x745';
const files = 'press=composer-plus press=composer-menu-browser';
/**
 * The pictures in the guide, which are shown small. Each has its pixels per point, and the words of the
 * command.
 */
const guidePictures = {
  'desktop.zh': [1, '/chat/sess_login desktop zh'],
  'desktop.en': [1, '/chat/sess_signups desktop en'],
  'machines.zh': [1, '/machines desktop zh'],
  'machines.en': [1, '/machines desktop en'],
  'conversation.zh': [1.2, `/chat/sess_login ${phone} zh`],
  'conversation.en': [1.2, `/chat/sess_signups ${phone} en`],
  'files.zh': [1.2, `/chat/sess_login ${phone} ${files} zh`],
  'files.en': [1.2, `/chat/sess_login ${phone} ${files} en`],
};

/** The number of pages that are open at the same time. */
const AT_ONCE = 4;

function shotsAskedFor(words) {
  if (words.length > 0) {
    return shotsOf(words).map((shot) => ({ ...shot, file: `dist/screenshots/${shot.name}.png` }));
  }
  const kept = (folder, name, line, scale) => ({
    ...shotsOf(line.split(/\s+/))[0],
    scale,
    file: `${folder}/${name}.webp`,
    type: 'webp',
  });
  return [
    ...Object.entries(readmePictures).map(([name, line]) => kept('pictures', name, line, 2)),
    ...Object.entries(guidePictures).map(([name, [scale, line]]) =>
      kept('src/web/guide/pictures', name, line, scale),
    ),
  ];
}

function save(file, picture, notes = []) {
  mkdirSync(dirname(root + file), { recursive: true });
  writeFileSync(root + file, picture);
  console.log([root + file, ...notes].join('\n  '));
}

/** Puts several pictures side by side, to be looked at together. */
async function sheetOf(pictures, { browser }) {
  const page = await browser.newPage({ viewport: { width: 1640, height: 100 } });
  const images = pictures.map(
    (picture) => `<img srcset="data:image/png;base64,${picture.toString('base64')} 2x">`,
  );
  await page.setContent(
    `<body style="margin:0;padding:16px;background:gray;width:fit-content;
      display:flex;flex-wrap:wrap;align-items:start;gap:16px">${images.join('')}`,
  );
  return page.locator('body').screenshot();
}

async function shoot(shots, stage) {
  const pictures = [];
  for (let first = 0; first < shots.length; first += AT_ONCE) {
    const batch = shots.slice(first, first + AT_ONCE);
    // All pages are finished before a failure is thrown, so that none is still opening when the browser
    // closes.
    const results = await Promise.allSettled(
      batch.map((shot) => takePicture(stage, { scale: 2, ...shot })),
    );
    await stage.closeApps();
    for (const [index, { value, reason }] of results.entries()) {
      if (!value) throw reason;
      save(batch[index].file, value.picture, value.notes);
      pictures.push(value.picture);
    }
  }
  return pictures;
}

await main(async () => {
  const words = process.argv.slice(2);
  if (/^(--)?help$/.test(words[0])) return console.log(usage);
  const shots = shotsAskedFor(words);
  const chromium = await ensureChromium();

  for (const surface of new Set(shots.map((shot) => shot.surface))) {
    if (!isBundleFresh(surface)) {
      console.log(`Building the ${surface} surface …`);
      await bundleWeb(surface);
    }
    const stage = await openStage(surface, chromium, { scale: 2 });
    try {
      const own = shots.filter((shot) => shot.surface === surface);
      const pictures = await shoot(own, stage);
      if (words.length > 0 && own.length > 1) {
        const file = `dist/screenshots/${own[0].name.split('.')[0]}.${surface}-together.png`;
        save(file, await sheetOf(pictures, stage));
      }
    } finally {
      await stage.close();
    }
  }
});
