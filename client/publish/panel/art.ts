/** The emoji that the panel offers. Some carry a selector after them, without which they would be drawn as black signs. */
export const EMOJIS_PRACA =
  '😀 😄 😁 😊 🙂 😉 😍 🥰 😘 😜 🤪 🤔 😅 😂 🤣 🥲 😢 😭 😡 🤬 😱 🤯 😴 😎 🤩 🥳 🤝 👏 🙏 👍 👎 ✌\uFE0F 🫶 💪 ❤\uFE0F 🧡 💛 💚 💙 💜 🖤 🔥 ✨ 🎉 🎊 🎁 🌹 🌈 ☀\uFE0F 🌧\uFE0F ⚽ 🏆 🎵 🎸 📷 🚗 🏠 💰 📢 ✅ ❌ ⚠\uFE0F 💡 🐶 🐱 🍕 🍻 ☕ 🎂'.split(
    ' ',
  );

export const BANDEIRAS_PRACA = {
  '🇧🇷': 'Brasil',
  '🇺🇸': 'Estados Unidos',
  '🇦🇷': 'Argentina',
  '🇵🇹': 'Portugal',
  '🇪🇸': 'Espanha',
  '🇫🇷': 'França',
  '🇩🇪': 'Alemanha',
  '🇮🇹': 'Itália',
  '🇯🇵': 'Japão',
  '🇬🇧': 'Reino Unido',
  '🇲🇽': 'México',
  '🇨🇦': 'Canadá',
  '🇦🇴': 'Angola',
  '🇲🇿': 'Moçambique',
  '🇨🇻': 'Cabo Verde',
  '🇵🇾': 'Paraguai',
  '🇺🇾': 'Uruguai',
  '🇨🇱': 'Chile',
  '🇨🇴': 'Colômbia',
  '🇵🇪': 'Peru',
};
