/**
 * Runs the file "code.js" beside it. V8 compiles most of a server anew at each start, a third of what a start costs: so the
 * first run leaves what it compiled in "code.cache", when it is asked to end, and the next ones begin with that.
 */
const { existsSync, readFileSync, writeFileSync } = require('node:fs');
const { Script } = require('node:vm');

const cache = `${__dirname}/code.cache`;
const cachedData = existsSync(cache) ? readFileSync(cache) : undefined;
const source = `(function (require, __filename) {${readFileSync(`${__dirname}/code.js`, 'utf8')}\n})`;
const script = new Script(source, { filename: `${__dirname}/code.js`, cachedData });
if (!cachedData)
  process.once('SIGTERM', () => {
    writeFileSync(cache, script.createCachedData());
    process.exit();
  });
script.runInThisContext()(require, __filename);
