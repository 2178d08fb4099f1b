#include "areas/bank/keywords.hpp"

#include "store/page_table.hpp"

namespace orvane {

const vector<ExpenseKeywords>& expense_keywords() {
    static const vector<ExpenseKeywords> table = {
        {"Combustible", {"copec", "shell", "petrobras", "aramco", "enex", "terpel", "bencin", "combustible"}},
        {"Peajes y estacionamientos",
         {"autopista", "peaje", "costanera norte", "vespucio sur", "tag ", "estacionam", "parking", "ruta 5",
          "ruta 68"}},
        {"Internet y telefonía",
         {"entel", "movistar", "claro ", "wom ", "vtr ", "gtd ", "telsur", "mundo pacifico", "internet"}},
        {"Electricidad", {"enel ", "cge ", "chilquinta", "saesa", "frontel", "luz "}},
        {"Agua", {"aguas ", "essbio", "esval", "smapa", "nuevosur", "agua potable", "suralis"}},
        {"Gas", {"metrogas", "lipigas", "abastible", "gasco "}},
        {"Arriendo", {"arriendo"}},
        {"Remuneraciones", {"remuneracion", "sueldo", "liquidacion"}},
        {"Honorarios", {"honorario"}},
        {"Seguros", {"seguro"}},
        {"Intereses de créditos", {"interes"}},
        {"Impuestos y contribuciones",
         {"tesoreria", "tgr ", "servicio de impuestos", "contribucion", "impuesto", "f29", "formulario 29"}},
        {"Comisiones bancarias", {"comision", "mantencion cuenta", "cargo mantencion", "costo mantencion", "timbre"}},
        {"Publicidad y marketing",
         {"facebk", "facebook", "instagram", "google ads", "tiktok", "linkedin", "publicidad"}},
        {"Software",
         {"google", "microsoft", "adobe", "canva ", "dropbox", "zoom ", "slack", "notion", "aws ", "amazon web",
          "apple com", "godaddy", "shopify", "wix ", "software"}},
        {"Comisiones de venta y plataformas",
         {"transbank", "mercado pago", "mercadopago", "getnet", "sumup", "khipu", "paypal"}},
        {"Transporte", {"uber trip", "cabify", "didi ", "metro ", "bip ", "turbus", "pullman", "taxi"}},
        {"Viajes y pasajes", {"latam", "sky airline", "jetsmart", "pasaje"}},
        {"Alojamiento", {"hotel", "airbnb", "booking", "hostal"}},
        {"Alimentación y comidas",
         {"restaurant", "rest ", "cafe", "mcdonald", "starbucks", "burger", "uber eats", "rappi", "pedidosya", "sushi",
          "pizza"}},
        {"Útiles de oficina", {"libreria", "office", "papeleria"}},
        {"Logística", {"chilexpress", "starken", "blue express", "correos de chile", "dhl "}},
        {"Materiales", {"sodimac", "easy ", "construmart", "chilemat"}},
        {"Contabilidad y asesorías", {"contador", "contabilidad", "asesoria"}},
    };
    return table;
}

const PageTable keywords_for_page("EXPENSE_KEYWORDS", expense_keywords);

optional<string> classify_statement_line(const string& normalized) {
    string padded = normalized + " ";
    vector<string_view> from_word = {padded};
    for (size_t at = 0; at < normalized.size(); ++at)
        if (padded[at] == ' ') from_word.push_back(string_view(padded).substr(at + 1));
    for (auto& [category, keywords] : expense_keywords())
        for (auto& keyword : keywords)
            for (auto rest : from_word)
                if (rest[0] == keyword[0] && rest.starts_with(keyword)) return category;
    return nullopt;
}

}  // namespace orvane
