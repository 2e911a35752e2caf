/** Every panel's style sheet. Cascade layers, named in the tokens, keep their order from mattering. */
import './kit/tokens.css';

import.meta.glob('./**/*.css', { eager: true });
